import DOMPurify from 'dompurify'
import { formatDay } from '@/core/texts/dates'

export interface ChangelogEntry {
  id: string
  title: string
  link: string
  dateLabel: string
  /** Safe to show. */
  html: string
}

/** Of the extension that carries whole articles in a feed. */
const RSS_CONTENT_NAMESPACE = 'http://purl.org/rss/1.0/modules/content/'

const WEB_ADDRESS = /^https?:\/\//i

/** Reads the feed's entries in their order. Throws when it is no feed. */
export function parseChangelog(feed: string): ChangelogEntry[] {
  const parsed = new DOMParser().parseFromString(feed, 'application/xml')
  if (parsed.querySelector('parsererror')) throw new Error('Invalid changelog feed')

  return [...parsed.getElementsByTagName('item')].map(readEntry).filter(({ title }) => title)
}

function readEntry(item: Element): ChangelogEntry {
  const textOf = (name: string) => item.getElementsByTagName(name)[0]?.textContent.trim() ?? ''
  const title = textOf('title')
  const link = textOf('link')
  return {
    id: textOf('guid') || link || title,
    title,
    link: WEB_ADDRESS.test(link) ? link : '',
    dateLabel: dateLabelOf(textOf('pubDate')),
    html: sanitizeChangelogHtml(bodyOf(item) || textOf('description')),
  }
}

/** The whole article; some feeds forget to name the extension that its element belongs to. */
function bodyOf(item: Element): string {
  const named = item.getElementsByTagNameNS(RSS_CONTENT_NAMESPACE, 'encoded')[0]?.textContent
  if (named) return named
  return (
    [...item.children].find(child => child.localName === 'encoded' && child.textContent)?.textContent ?? ''
  )
}

function dateLabelOf(text: string): string {
  const date = new Date(text)
  if (Number.isNaN(date.getTime())) return text
  return formatDay(new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()))
}

/** Leaves plain articles of the feed's HTML. Links and pictures lead to the web, and links open outside of the page. */
function sanitizeChangelogHtml(html: string): string {
  const body = DOMPurify.sanitize(html, {
    ALLOWED_TAGS: (
      'a abbr b blockquote br code dd del div dl dt em figcaption figure h1 h2 h3 h4 h5 h6 hr i img ins kbd li ' +
      'mark ol p pre q s samp small span strong sub sup table tbody td tfoot th thead tr u ul'
    ).split(' '),
    ALLOWED_ATTR: ['alt', 'colspan', 'height', 'href', 'rowspan', 'src', 'title', 'width'],
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    RETURN_DOM: true,
  })!
  for (const picture of body.querySelectorAll('img')) {
    if (!WEB_ADDRESS.test(picture.getAttribute('src') ?? '')) picture.remove()
  }
  for (const link of body.querySelectorAll('a')) {
    if (WEB_ADDRESS.test(link.getAttribute('href') ?? '')) {
      link.target = '_blank'
      link.rel = 'noopener noreferrer'
    } else {
      link.removeAttribute('href')
    }
  }
  return body.innerHTML
}
