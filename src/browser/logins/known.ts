import { lvVaultHas5 } from '#browser/logins/identity'
import { showChat } from '#browser/run/ask-for-leave'
import { lvLine5 } from '#browser/task/narration'
import { lvTaskSave5 } from '#browser/task/task-record'
import type { BrowserTask } from '#chats/browser-cards'
import type { Message } from '#core/records'
import { lvHost102 } from '#rules/pages/browser-address'
import type { PageSnapshot } from '#rules/wire/live-view-routes'

/** The site that wants to know who comes. */
export function siteOfWall({ wallHost, host, url = '' }: BrowserTask): string {
  return wallHost || host || lvHost102(url)
}

/** A task stands before a sign-in: its card offers the login that is saved for the site, where there is one. */
export async function offerSavedLogin(message: Message): Promise<void> {
  const task = message.lvTask
  if (!task || task.mcMode19) return
  const [site, { gen32 }] = [siteOfWall(task), task]
  const isKnown = await lvVaultHas5(site)
  const isStillThere = task.wallKind77 === 'sign-in' && siteOfWall(task) === site && task.gen32 === gen32
  if (!isKnown || !isStillThere || task.ended) return
  task.canVault = true
  lvLine5(message, 'Or press “Sign in with saved login”, and I fill in the one that you have saved for this site.')
  lvTaskSave5(message)
  showChat(message)
}

const refusals =
  /incorrect (?:password|username|email|credentials)|wrong (?:password|username|email)|invalid (?:password|username|credentials)|password (?:is )?incorrect|sign[ -]in failed|failed to sign in/i

/** The site has said no to what was filled in. */
export function isRefused({ walls, text }: PageSnapshot): boolean {
  return walls?.password || refusals.test(text)
}
