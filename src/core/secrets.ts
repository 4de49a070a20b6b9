const SECRET_NAME =
  /passw|passphrase|passcode|secret|token|api_?key|access_?key|private_?key|credential|authorization|cookie|^pin$/i

export const isSecretName = (name: string) => SECRET_NAME.test(name)

/**
 * A copy for screens, logs and reports in which the values of secret members, at any depth, are hidden. Switches and
 * empty values stay, since they only say whether there is a secret.
 */
export function maskSecrets<Value>(value: Value, mask = '********'): Value {
  if (Array.isArray(value)) return value.map(part => maskSecrets(part, mask)) as Value
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, part]) => [
      name,
      isSecretName(name) && part && part !== true ? mask : maskSecrets(part, mask),
    ]),
  ) as Value
}
