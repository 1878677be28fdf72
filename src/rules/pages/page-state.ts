import { listed } from '#rules/phrases'
import { textOf } from '#rules/text'

/** What was found at an address: a real page, or what a site shows in its place. */
export type PageState =
  | 'ok'
  | 'blocked'
  | 'error_page'
  | 'login_wall'
  | 'consent_wall'
  | 'loading_shell'
  | 'empty'
  | 'too_large'
  | 'own'
  | 'wrong_product'

/** After "the page". */
const labels: Readonly<Record<PageState, string>> = {
  ok: 'was read',
  blocked: 'was blocked by the site, which shows a bot check or refuses access',
  error_page: 'is an error page',
  login_wall: 'needs a sign-in to be read',
  consent_wall: 'shows a cookie-consent screen instead of its content',
  loading_shell: 'shows a loading screen that never filled in',
  empty: 'returned nothing readable',
  too_large: 'is too large to be read',
  own: 'belongs to this app itself',
  wrong_product: 'shows another product',
}

export function pageStateLabel(state: PageState): string {
  return labels[state]
}

const either = (words: string) => new RegExp(listed(words).join('|'), 'i')

const blocked = either(
  `captcha, verify you are human, are you a robot, unusual traffic from your, access denied, 403 forbidden,
  request blocked, just a moment\\.\\.\\.`,
)
const broken = either(
  `page not found, internal server error, service unavailable, bad gateway, this page isn['’]t available,
  this site can['’]t be reached`,
)
const notFound = /\b404\b.{0,30}?not found/i
const script = 'javascript'
const shell = either(
  `enable ${script}, ${script} is required, ${script} is disabled, ${script} is not available, you need to enable js,
  turn on ${script}`,
)

/**
 * What a text is that came from an address. Sites that keep somebody out say so in a few lines: an article may well speak
 * of captchas or of JavaScript, and is still one.
 */
export function pageState88(text: string): PageState {
  const page = textOf(text)
  const { length } = withoutTargets(page)
  const says = (...patterns: RegExp[]) => patterns.every((pattern) => pattern.test(page))
  if (length < longestNotice && says(blocked)) return 'blocked'
  if (length < 900 && (says(notFound) || says(broken))) return 'error_page'
  if (length < 900 && says(/sign in|log in|login/i, /password|forgot/i)) return 'login_wall'
  if (length < 700 && says(/cookie consent|we use cookies|privacy preference cent|accept (?:all )?cookies/i)) {
    return 'consent_wall'
  }
  if (length < longestNotice && says(shell)) return 'loading_shell'
  return length < 40 && !/^#{1,3}\s/m.test(page) ? 'empty' : 'ok'
}

const longestNotice = 1500

/** What is read of a Markdown text: its pictures and the addresses of its links are not. */
function withoutTargets(page: string): string {
  return page
    .replace(/!\[[^\][]{0,500}\]\([^()\s]{0,3000}\)/g, '')
    .replace(/(?<=\])\([^()\s]{0,3000}\)/g, '')
    .trim()
}
