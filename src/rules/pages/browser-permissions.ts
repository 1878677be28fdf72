import { normalizeVaultHost20 } from '#rules/pages/saved-logins'
import { isRecord } from '#rules/record'
import { textOf } from '#rules/text'

/** What the browser may do without asking, for all sites or for one. Without a rule, each action has its usual value. */
export type BrowserAction = 'visit' | 'download' | 'upload' | 'credentials' | 'devices' | 'sync'
export type BrowserRule = 'allow' | 'ask' | 'deny'

interface Permission {
  id: BrowserAction
  name: string
  blurb: string
}

const actions: (Permission & { usual: BrowserRule })[] = [
  { id: 'visit', name: 'Visit websites', blurb: 'Open pages in the browser while working for you', usual: 'allow' },
  {
    id: 'download',
    name: 'Download files',
    blurb: 'Save files the browser downloads so they can reach the chat',
    usual: 'ask',
  },
  {
    id: 'upload',
    name: 'Upload files',
    blurb: 'Send a file you attached to a page the browser opened',
    usual: 'ask',
  },
  {
    id: 'credentials',
    name: 'Use saved logins',
    blurb: 'Sign in with a login you saved. Ask remembers what you choose for a site',
    usual: 'ask',
  },
  {
    id: 'devices',
    name: 'Use your browsers on other devices',
    blurb: 'Drive the Chrome on your own computer when you ask for it',
    usual: 'ask',
  },
  {
    id: 'sync',
    name: 'Background sync',
    blurb: 'Let scheduled runs start browser tasks while you are away',
    usual: 'allow',
  },
]

/** The part of the permission store that is about the browser. Older ones have their rules elsewhere in it. */
export interface BrowserRules {
  browserRules?: unknown
  rules?: unknown
  browser?: unknown
}

export function browserPermsList107(): Permission[] {
  return actions.map(({ id, name, blurb }) => ({ id, name, blurb }))
}

const levels: readonly BrowserRule[] = ['allow', 'ask', 'deny']

/** A file never leaves the device silently, and while nobody is there nobody can be asked. */
export function optionsFor107(action: BrowserAction): BrowserRule[] {
  if (action === 'upload') return ['ask', 'deny']
  return action === 'sync' ? ['allow', 'deny'] : [...levels]
}

export function validValue107(action: BrowserAction, value: unknown): BrowserRule | null {
  const wanted = textOf(value).toLowerCase()
  return optionsFor107(action).find((option) => option === wanted) ?? null
}

/** The rule of the site comes first. One that makes no sense counts as none at all, so that nothing looser stands in. */
export function browserPermValue107(store: BrowserRules, action: BrowserAction, host?: string | null): BrowserRule {
  const row = actions.find(({ id }) => id === action)
  if (!row) return 'ask'
  const rules = rulesOf(store)
  const site = host ? browserScopeKey107(host) : null
  const older = isRecord(store.browser) ? store.browser[action] : undefined
  const value = (site && rules[`${site}:${action}`]) || rules[`browser:${action}`] || older
  return stricter(action, value) ?? row.usual
}

/** A value that the action no longer offers counts as the next stricter one. */
function stricter(action: BrowserAction, value: unknown): BrowserRule | undefined {
  const from = levels.indexOf(textOf(value).toLowerCase() as BrowserRule)
  return from < 0 ? undefined : levels.slice(from).find((level) => optionsFor107(action).includes(level))
}

export function hasSiteRules107(store: BrowserRules, action: BrowserAction): boolean {
  return Object.keys(rulesOf(store)).some((key) => {
    const [kind, host, name, ...more] = key.split(':')
    return kind === 'browser' && Boolean(host) && name === action && more.length === 0
  })
}

export type RuleRefusal = 'unknown-action' | 'upload-never-allow' | 'bad-value'

/** Changes the store that it is given. Whoever calls it saves. */
export function setBrowserPerm107(
  store: BrowserRules,
  action: BrowserAction,
  value: unknown,
  host?: string | null,
): { ok: true; value: BrowserRule } | { ok: false; reason: RuleRefusal } {
  if (!actions.some(({ id }) => id === action)) return { ok: false, reason: 'unknown-action' }
  const rule = validValue107(action, value)
  if (!rule) {
    const isAllow = action === 'upload' && textOf(value).toLowerCase() === 'allow'
    return { ok: false, reason: isAllow ? 'upload-never-allow' : 'bad-value' }
  }
  const scope = (host && browserScopeKey107(host)) || 'browser'
  store.browserRules = { ...(isRecord(store.browserRules) && store.browserRules), [`${scope}:${action}`]: rule }
  return { ok: true, value: rule }
}

const isOfBrowser = (key: string) => /^browser(?::|$)/.test(key)

/** Whether anything differs from what is usual. */
export function hasBrowserRules(store: BrowserRules): boolean {
  return (
    Object.keys(rulesOf(store)).some(isOfBrowser) ||
    Object.keys(isRecord(store.browser) ? store.browser : {}).length > 0
  )
}

/** Everything is as usual again, for all sites and for each. Changes the store that it is given. */
export function resetBrowserRules(store: BrowserRules): void {
  const others = Object.entries(isRecord(store.browserRules) ? store.browserRules : {}).filter(
    ([key]) => !isOfBrowser(key),
  )
  store.browserRules = Object.fromEntries(others)
  delete store.browser
}

export function browserScopeKey107(host: string): string | null {
  const name = normHost107(host)
  return name ? `browser:${name}` : null
}

export const normHost107 = (host: string): string => normalizeVaultHost20(host)

function rulesOf({ browserRules, rules }: BrowserRules): Record<string, unknown> {
  if (isRecord(browserRules)) return browserRules
  return isRecord(rules) ? rules : {}
}
