/*
 * Turns two environment variables into the authority that agents' certificates are judged by,
 * reading the certificate file at once so that a bad path stops the start.
 */
import { X509Certificate } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { StartFailure } from '../shell/startFailure'
import type { AgentAuthority } from './agentCertificates'

/** Who certifies the agents, as the environment says. */
export function readAgentAuthority(env: NodeJS.ProcessEnv): AgentAuthority {
  const { VELMORA_AGENT_CA: path, VELMORA_AGENT_CA_ORGANISATION: organisation } = env
  return {
    organisation: organisation || 'Torvex Velmora',
    certificates: path ? [readCertificates(path)] : undefined,
  }
}

function readCertificates(path: string): string {
  let text: string
  try {
    text = readFileSync(path, 'utf8')
  } catch (cause) {
    throw new StartFailure(`VELMORA_AGENT_CA names a file that can't be read: ${(cause as Error).message}`)
  }
  try {
    // Parsed merely as a check, since the constructor throws on anything it can't read; the text
    // itself is handed on.
    new X509Certificate(text)
    return text
  } catch {
    throw new StartFailure(`VELMORA_AGENT_CA names a file without a certificate in PEM format: ${path}`)
  }
}
