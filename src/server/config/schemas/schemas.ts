/*
 * Maps the key of a game title to what the editor knows about its configuration, with a raw view
 * for titles that aren't listed.
 */
import { Code } from '@lucide/vue'
import { ARMA_REFORGER_CONFIG_SCHEMA } from './armaReforgerSchema'
import { DAYZ_CONFIG_SCHEMA } from './dayzSchema'
import type { GameConfigSchema } from './gameConfigSchema'
import { RUST_CONFIG_SCHEMA } from './rustSchema'

/**
 * Two titles share one schema object, so a change to DAYZ_CONFIG_SCHEMA reaches both of its
 * entries.
 */
const GAME_CONFIG_SCHEMAS = new Map<string, GameConfigSchema>([
  ['dayz_pc', DAYZ_CONFIG_SCHEMA],
  ['dayz_experimental_pc', DAYZ_CONFIG_SCHEMA],
  ['rust_pc', RUST_CONFIG_SCHEMA],
  ['rust_staging_pc', RUST_CONFIG_SCHEMA],
  ['arma_reforger_pc', ARMA_REFORGER_CONFIG_SCHEMA],
  ['arma_exp_reforger_pc', ARMA_REFORGER_CONFIG_SCHEMA],
])

/**
 * With "key_value", a key such as "a.b" is one flat member and not a path.
 */
const FALLBACK_CONFIG_SCHEMA: GameConfigSchema = {
  style: 'key_value',
  useV2: false,
  tabs: [{ id: 'raw', title: 'Raw Configuration', icon: Code, type: 'raw' }],
  easyView: { enabled: false, groups: [] },
  blockedKeys: [],
  validation: {},
}

/** By the key of a game title; every title has one. */
export const getGameConfigSchema = (title?: string) =>
  GAME_CONFIG_SCHEMAS.get(title ?? '') ?? FALLBACK_CONFIG_SCHEMA
