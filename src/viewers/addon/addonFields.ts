/*
 * Describes the add-on's settings as data: the sections, and for each setting its key in the file,
 * its section, its kind and its texts. A field refers to its section by id, and the two lists are
 * otherwise independent.
 */
import type { Component } from 'vue'
import { MessagesSquare, Plug, Settings } from '@lucide/vue'

interface AddonField {
  /**
   * Must match the member's name in the file letter for letter; serverId and apiKey are also the
   * names that compareAccess reads.
   */
  key: string
  /**
   * Taken from the section's own type, so a misspelt section fails type checking.
   */
  section: Section['id']
  label: string
  type: 'string' | 'bool'
  description: string
}

interface Section {
  /**
   * A new id needs an entry in SECTIONS as well: the types accept a field whose section is absent
   * from that list.
   */
  id: 'connection' | 'general' | 'chat'
  label: string
  icon: Component
}

export const SECTIONS: Section[] = [
  { id: 'connection', label: 'Connection', icon: Plug },
  { id: 'general', label: 'General', icon: Settings },
  { id: 'chat', label: 'Chat', icon: MessagesSquare },
]

/** What the add-on's file holds, as far as it has a field. */
export const FIELD_META: AddonField[] = [
  {
    key: 'serverId',
    section: 'connection',
    label: 'Server ID',
    type: 'string',
    description: 'Torvex Cloud Server ID',
  },
  {
    key: 'apiKey',
    section: 'connection',
    label: 'API Key',
    type: 'string',
    description: 'Torvex Cloud API Key',
  },
  {
    key: 'connectionVerification',
    section: 'connection',
    label: 'Connection Verification',
    type: 'bool',
    description: 'Verify connection to Torvex Cloud on startup',
  },
  {
    key: 'debugEnabled',
    section: 'general',
    label: 'Debug Mode',
    type: 'bool',
    description: 'Enable verbose debug logging',
  },
  {
    key: 'lockServerOnStart',
    section: 'general',
    label: 'Lock Server on Start',
    type: 'bool',
    description: 'Lock the server when it starts (no new connections)',
  },
  {
    key: 'enableMetricsDump',
    section: 'general',
    label: 'Metrics Dump',
    type: 'bool',
    description: 'Enable periodic metrics dump to file',
  },
  {
    key: 'chatSanitizeBattlEyeJoinLeave',
    section: 'chat',
    label: 'Sanitize BattlEye Join/Leave',
    type: 'bool',
    description: 'Filter BattlEye join/leave messages from chat',
  },
  {
    key: 'chatSanitizeBattlEyePrefix',
    section: 'chat',
    label: 'Sanitize BattlEye Prefix',
    type: 'bool',
    description: 'Remove BattlEye prefix from chat messages',
  },
  {
    key: 'advancedChatInterface',
    section: 'chat',
    label: 'Advanced Chat Interface',
    type: 'bool',
    description: 'Enable the advanced chat interface',
  },
]
