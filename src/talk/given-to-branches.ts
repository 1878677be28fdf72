import type { Generation } from '#core/generation'
import type { Chat } from '#core/records'
import type { Attachment } from '#files/attachment'
import { hash76 } from '#rules/hash'
import type { Dispatch } from '#talk/turn-record'
import type { Intent, Understanding } from '#wishes/intents'

/** What every branch is given: a message that was understood, and where it stands. */
export interface Asked {
  text: string
  /** What tells the language of the answer: "undo" tells none, and the message before it may. */
  said: string
  chat: Chat
  understanding: Understanding
  /** Of this turn. */
  files: Attachment[]
  /** The message itself brings files, whether or not they could be read. */
  hasAttachments: boolean
  generation: Generation
  /** Nobody looks at the chat, so nothing can be asked there. */
  background: boolean
  /** The user has written it, and nobody in the user's name. */
  fromUser: boolean
  /** It was judged that the user wants just this, so no branch asks their words once more. */
  isWanted?: boolean
  /** What was looked up for it, or stands in its files. */
  read?: string
  /** What is to stand in the question before it goes out: its text may say another thing than the user. */
  beware?: string
  /** What of such a text the user has neither said nor read, as a sum or an hour. `beside` stands in the question as well. */
  unread?(text: string, beside?: string): Promise<string[]>
  /** How often what is to be built had changed before this message. */
  describedBefore?: number
}

/** The same when the message is sent once more, and another one when it was reworded. Empty where no message is saved. */
export const nameOfOrder = ({ generation, text }: Asked, more: string = ''): string =>
  generation?.messageId20 ? hash76(`${generation.messageId20} ${text}${more}`) : ''

/** What a branch has made of the turn. Nothing lets the order go on. */
export type Outcome = Dispatch | null | undefined

export interface Branch {
  name: string
  when(asked: Asked): unknown
  /** Loads the file that does the work, so that the first screen need not wait for it. */
  act(asked: Asked): Outcome | Promise<Outcome>
  /** It rides on any message: when it fails, the message is still to be answered. */
  optional?: true
}

export const is =
  (...intents: Intent[]) =>
  ({ understanding }: Asked): boolean =>
    intents.includes(understanding.intent)
