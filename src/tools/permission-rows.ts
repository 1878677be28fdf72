import { repaint } from '#core/shows'
import type { Markup } from '#kit/markup'
import { rowWithButton, textRow } from '#kit/setting-rows'
import { isUpToUser, PERMS_KEY6, permsLoad6, setRule } from '#tools/permission-store'
import { sharingTarget } from '#tools/sharing-targets'

export const isSite = (key: string): boolean => key.startsWith('vault:')

/** What a rule or a use is about, as the user knows it. */
export function nameOf(key: string): string {
  const [, account] = /^account:(.+)/.exec(key) ?? []
  if (account) return `Being signed in at ${account}`
  return isSite(key) ? key.slice('vault:'.length) : sharingTarget(key).name
}

/**
 * What the user has decided for good, each with the way back to being asked: the press "askAgain" of the screen that
 * shows it.
 */
export function decisionRows(isShown: (key: string) => boolean = () => true): Markup[] {
  const { rules } = permsLoad6()
  return Object.keys(rules)
    .filter((key) => isUpToUser(key) && isShown(key))
    .sort()
    .map((key) => {
      const title = nameOf(key)
      const row = textRow({ title, value: rules[key] === 'always' ? 'Always allow' : 'Never allow' })
      return rowWithButton(row, { label: 'Ask me', about: `about ${title}`, press: 'askAgain', id: key })
    })
}

export function askAgain(key: string): void {
  setRule(key, null)
}

// Another tab may have changed them.
window.addEventListener('storage', ({ key }) => {
  if (key === PERMS_KEY6) repaint()
})
