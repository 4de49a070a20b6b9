import { readFileSync } from 'node:fs'

/** One of the certificates beside this file, as a server takes it. */
export function readCertificate(name: string) {
  const pem = readFileSync(new URL(`${name}.pem`, import.meta.url), 'utf8')
  return { cert: pem, key: pem }
}
