import { ensureConversationState20 } from '#builder/conversation'
import { answeredNow } from '#chats/message'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import { NotLoaded } from '#core/late'
import type { Chat } from '#core/records'
import type { Attachment } from '#files/attachment'
import { lookAtAlike } from '#files/changes/file-meant'
import { tellingOf } from '#rules/language/languages'
import type { Asked, Branch } from '#talk/given-to-branches'
import type { Reading } from '#talk/latest-understanding'
import { nothingDone, workFailed } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { branches } from '#understand/branches'
import type { Intent } from '#wishes/intents'

export interface Context {
  files: Attachment[]
  generation: Generation
  /** Nobody looks at the chat, so nothing can be asked there. */
  background: boolean
  /** The user has written the message, and nobody in the user's name. */
  fromUser: boolean
  /** It was judged that the user wants just this. */
  isWanted?: boolean
  /** The user's words, where the text is a model's. */
  heard?: string
  /** What was looked up for it, or stands in its files. */
  read?: string
}

/**
 * Acts on what was understood. A model has only proposed it: here code decides, in a fixed order, what is done. What
 * nothing takes goes back to the turn, which answers it in the ordinary way.
 */
export async function applyUnderstanding20(
  text: string,
  chat: Chat,
  reading: Reading,
  { files, heard = text, ...context }: Context,
): Promise<Dispatch> {
  ensureConversationState20(chat)
  await guard('Looking at files of one name', () => lookAtAlike(chat, files), undefined)
  const hasAttachments = files.length > 0 || Boolean(answeredNow(chat)?.files?.length)
  const { understanding } = reading
  const said = tellingOf(heard, chat.messages)
  return actOn({ text, said, chat, understanding, files, hasAttachments, ...context })
}

async function actOn(asked: Asked): Promise<Dispatch> {
  for (const branch of branches) {
    // A branch may have waited for minutes, for a browser or an answer.
    if (asked.generation.stopped) return { handled: false }
    const outcome = await run(branch, asked)
    if (outcome) return outcome
  }
  return answered.includes(asked.understanding.intent) ? { handled: false } : nothingDone
}

/** What fails half-way is told, and never taken for done. What could not even begin is for the caller to take up later. */
async function run({ name, when, act, optional }: Branch, asked: Asked): Promise<Dispatch | null | undefined> {
  let missing: NotLoaded | undefined
  const work = async () => {
    try {
      return when(asked) ? await act(asked) : null
    } catch (error) {
      if (optional || !(error instanceof NotLoaded) || hasAnswer(asked)) throw error
      missing = error
      return null
    }
  }
  const outcome = await guard(`Acting on a message (${name})`, work, optional ? null : workFailed)
  if (missing) throw missing
  return outcome
}

/** One of several things that the message wants is done and told already: it can't come once more as a whole. */
const hasAnswer = ({ chat, generation }: Asked) =>
  chat.messages.some(({ role, turnId177 }) => role === 'assistant' && turnId177 && turnId177 === generation.messageId20)

/** These want words, or are acted on later in the turn. Everything else wants something done. */
const answered: readonly Intent[] = [
  'question',
  'chat',
  'general_task',
  'amend_answer',
  'clarify',
  'describe_first',
  'describe_write',
  'dance',
]
