import { type BrowserSays, browserSays } from '#browser/says'
import type { BrowserTask } from '#browser/task/task-record'
import { askOnce74 } from '#chats/ask-once'
import type { Chat } from '#core/records'
import { lvHost102 } from '#rules/pages/browser-address'
import { type BrowserAction, browserPermValue107 } from '#rules/pages/browser-permissions'
import { accountKey } from '#tools/login-rules'
import { changePermissions, countUse, permsLoad6 } from '#tools/permission-store'

/** Whether the browser may do this now. The answer of the user holds for this once. */
export async function lvBrowserPerm107(
  action: BrowserAction,
  host: string | null,
  chat: Chat | null,
  question = `Allow the browser to ${action} here?`,
  words: BrowserSays = browserSays(''),
  of?: string,
): Promise<boolean> {
  const rule = browserPermValue107(permsLoad6(), action, host)
  if (rule !== 'ask') return rule === 'allow'
  const buttons = [
    { id: 'allow', label: words('question.once') },
    { id: 'deny', label: words('question.never') },
  ]
  // A file may be called anything.
  const ask = { kind: `browser-${action}107`, text: question, buttons, outsideText: true, of } as const
  return (await askOnce74(chat, ask)) === 'allow'
}

/** Whether sites may know who the user is though a task only reads there. They have said so for each of them. */
export function mayBeKnownAt(urls: readonly string[]): boolean {
  const { rules } = permsLoad6()
  return urls.length > 0 && urls.every((url) => rules[accountKey(lvHost102(url) || url)] === 'always')
}

/** Settings tell how often that was of use which the user has allowed for good. */
export function noteKnownAt(hosts: readonly string[]): void {
  changePermissions((store) => {
    const keys = hosts.map(accountKey).filter((key) => store.rules[key] === 'always')
    for (const key of keys) countUse(store, key, Date.now())
  })
}

/** Nobody is there to be asked about what a routine begins: without a plain yes in the settings it opens no page. */
export function isKeptFromRunning({ origin107 }: BrowserTask): boolean {
  return origin107 === 'scheduled' && browserPermValue107(permsLoad6(), 'sync') !== 'allow'
}
