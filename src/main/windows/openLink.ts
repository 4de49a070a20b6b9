import { openWithDesktop } from '../shell/openWithDesktop'

/** The page never opens windows by itself: web pages go to the default browser, Steam links to Steam. */
export function openLink(url: string, open = openWithDesktop) {
  if (!url.startsWith('https:') && !url.startsWith('steam:')) return
  open(url).catch(cause => console.warn('The link could not be opened:', cause))
}
