/** The addresses of all national flags by country code. Import it lazily: the list is long. */
const files = import.meta.glob<string>('/node_modules/flag-icons/flags/4x3/??.svg', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
})

export const flagUrls = new Map(Object.entries(files).map(([path, url]) => [path.slice(-6, -4), url]))
