/** What agents take as a name: blanks become dashes, and other signs go. `hasChanged` says that some did. */
export function cleanAccountName(typed: string) {
  const name = typed.replaceAll(' ', '-').replace(/[^\w.-]/g, '')
  return { name, hasChanged: name !== typed }
}

export const endsWell = (name: string) => /[a-z\d]$/i.test(name)
