/*
 * Leads each button on a task's card to the code that carries it out. The button's text is split
 * into a name and a rest, and the name picks the entry in one table; a name it doesn't have does
 * nothing.
 */
import { letGoOfChrome, showTab } from '#browser/chrome/tabs-in-use'
import { lvFeedAnswer76 } from '#browser/run/answers'
import { mayComeBack } from '#browser/run/as-user'
import { lvEndTask13 } from '#browser/run/end-task'
import { lvSeedBuild77, lvSeedDoc77 } from '#browser/run/make-of-result'
import { continueTask } from '#browser/run/take-over'
import { switchToCloud } from '#browser/run/to-cloud'
import { addressAgain } from '#browser/task/what-was-seen'
import { openFromCard } from '#browser/task-card'
import { vexoChatOfMsg70 } from '#chats/message'
import type { Message } from '#core/records'

const presses: Record<string, (message: Message, more: string) => unknown> = {
  open: (message) => openFromCard(addressAgain(message.lvTask ?? {}), message, mayComeBack),
  continue: continueTask,
  // A button without a choice hands on null, not an empty answer.
  answer: (message, choice) => lvFeedAnswer76(vexoChatOfMsg70(message) ?? '', '', choice || null, message),
  // The code for logins is loaded only when its button is pressed.
  vault: async (message) => (await import('#browser/logins/fill')).lvVaultLogin5(message),
  'secure-store': async (message) => (await import('#browser/logins/store-dialog')).lvSecureStoreOpen170(message),
  stop: (message) => lvEndTask13(message, 'stop'),
  close: (message) => lvEndTask13(message),
  'switch-cloud': switchToCloud,
  'let-go': letGoOfChrome,
  'show-tab': showTab,
  'seed-build': lvSeedBuild77,
  'seed-doc': lvSeedDoc77,
}

/** A button on the card of a task: "stop", or "answer a" for one of several. */
export function pressOnTask(button: string, message: Message): unknown {
  // "answer a" gives "answer" and "a"; "stop" gives an empty rest. The rest may run over several
  // lines.
  const [, name = '', more = ''] = /^(\S+) ?(.*)$/s.exec(button) ?? []
  return presses[name]?.(message, more)
}
