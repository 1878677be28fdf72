/** Which hosted browser runs a page is nobody's concern, and what it says about itself tells users nothing. */
const replaced: readonly [RegExp, string][] = [
  // Not in the address of a site that the user has named.
  [/(?:hyperbrowser|browserbase|browserless|cloudflare)(?!\.[a-z])/gi, 'the browser'],
  [/BrowserBindingError:?[^·)]*/g, 'the browser is busy'],
  [/no browser engine could open a session[^)]*/g, 'the browsers are busy right now'],
  [/\(\s*the browser\s*\)\s*/g, ''],
  [/\s{2,}/g, ' '],
]

export function lvScrub14(text: string): string {
  return replaced.reduce((line, [found, words]) => line.replace(found, words), text)
}
