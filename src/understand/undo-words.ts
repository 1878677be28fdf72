import { isOfArchive } from '#builder/project-at-hand'
import { lastSaid } from '#chats/latest-answer'
import type { Chat } from '#core/records'
import { wasFileChangedNow } from '#files/changes/versions'
import { latestUndo } from '#kit/undo'
import { withoutGreeting } from '#rules/asks/turn-text'
import { isQuestion, saysOnly } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import type { Understanding } from '#wishes/intents'
import { is, says } from '#wishes/said'
import { firstWord, isToldAsOrder } from '#wishes/told'

declare module '#wishes/intents' {
  interface Understanding {
    /** "Undo" means what was kept, changed or forgotten last, and no build. */
    takesBack?: true
  }
}

/** The whole message: among other words, "undo" may be anything. */
const bareUndo =
  /^(?:(?:please|bitte|por favor|请|請)[\s,]*)?(?:(?:undo|revert|put\s+(?:it|that)\s+back|take\s+(?:it|that)\s+back|(?:bring|get)\s+(?:it|that)\s+back|restore)(?:\s+(?:that|it|this))?|(?:mach|mache|nimm|hole?|stelle?)\s+(?:das|es|ihn|sie)\s+(?:wieder\s+)?(?:rückgängig|zurück|her)|rückgängig(?:\s+machen)?|deshaz(?:lo|\s+eso)|deshacer|recupéralo|annuler?(?:\s+ça)?|annulla(?:lo)?|desfaz(?:er)?|desfaça|撤销|撤回|恢复|取消刚才的(?:操作)?)(?:\s+(?:please|bitte|por favor))?[\s.!。！]*$/i

export function saysUndo(text: string): boolean {
  return bareUndo.test(withoutGreeting(text))
}

/** "Forget it", "never mind". "Stop" may be for the voice that reads aloud. */
const dropsIt = (text: string) => saysOnly(text, 'quit', 'drop') && !says(text, 'stop')

/** "What's on my list?" and "Show it to me": nothing has changed behind them. */
const onlyLooks = (text: string) =>
  clausesOf(text).every((clause) => (isToldAsOrder(clause) ? is(firstWord(clause), 'show') : isQuestion(clause)))

/**
 * "Undo that" takes back what was kept, changed or forgotten since the message before it, or before those that only wanted
 * to see something. Behind a reminder, "forget it" does too: else it would come all the same.
 */
export function undoTurn(text: string, chat: Chat): Pick<Understanding, 'intent' | 'takesBack'> | null {
  const last = lastSaid(chat)
  const isMeant = bareUndo.test(withoutGreeting(text)) || (last?.reminderId !== undefined && dropsIt(text))
  const undo = isMeant ? latestUndo() : null
  const earlier = chat.messages.filter(({ role }) => role === 'user').slice(0, -1)
  const before = earlier.findLast(({ content }) => !onlyLooks(content))
  return undo && undo.at >= (before?.ts ?? 0) ? { intent: 'undo', takesBack: true } : null
}

const buildUndo =
  /^(?:undo|revert|take\s+back)\s+(?:the\s+)?(?:last\s+)?(?:change|update|build|edit)$|^(?:mache?|nimm)\s+(?:die\s+)?(?:letzte\s+)?änderung\s+(?:rückgängig|zurück)$|^deshaz\s+(?:el\s+)?(?:último\s+)?cambio$|^撤销(?:刚才的|上次的)?(?:修改|更改)$/i

/** Right behind a build, a changed file or an undo, the same words mean that, unless something was kept since. */
export function buildUndoTurn(text: string, chat: Chat): Pick<Understanding, 'intent'> | null {
  const said = withoutGreeting(text).replace(/[\s.!。！]+$/, '')
  if (!(bareUndo.test(said) || buildUndo.test(said))) return null
  const last = lastSaid(chat)
  const isOfProject =
    last && (last.buildDone || last.ofBuild || isOfArchive(last) || last.content.startsWith('Undid the '))
  return isOfProject || wasFileChangedNow(chat) ? { intent: 'undo' } : null
}
