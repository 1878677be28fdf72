import type { Answer } from '#chats/message'
import type { Source } from '#chats/messages/message-fields'
import type { Whose } from '#chats/others-words'
import type { Generation } from '#core/generation'
import type { Chat, Message } from '#core/records'
import type { PaperKind } from '#documents/office/of-answer'
import type { Attachment } from '#files/attachment'
import type { Change } from '#files/changes/differences'
import type { KnownFile } from '#files/for-model'
import type { ReplyOption } from '#render/reply-options'
import type { Reading } from '#talk/latest-understanding'
import type { Fact } from '#tools/live/tell-fact'
import type { Findings } from '#tools/look-ups'
import type { Sent } from '#tools/native'
import type { ToolRequest } from '#tools/offers'
import type { Written } from '#wishes/blocks'
import type { Understanding } from '#wishes/intents'
import type { Left } from '#wishes/read'
import type { Deed } from '#wishes/wish'

/** What a turn is asked to do. */
export interface Order {
  /** No chat yet: the first message makes one. */
  chatId: string | null
  text: string
  /** Of a stored message, that message knows it. */
  whose: Whose
  files: Attachment[]
  /** The user sent it just now. Anything else takes up, repeats or adds a turn by itself. */
  fresh: boolean
  /** The composer held it, and is emptied once the message stands in the chat. */
  fromComposer?: boolean
  /** It has waited for the answer before it. */
  isNext?: boolean
  /** The stored message that the turn answers; without one, the turn writes a message of its own. */
  messageId?: string | null
  /** Only what the user started may confirm something that waits for a yes. */
  origin?: 'user' | 'scheduled' | 'proactive'
  fromPanel?: boolean
  /** When the user wrote it, where it had to wait. */
  writtenAt?: number
  /** What could be read by then of the answer for which it had to wait. */
  readByThen?: string
  /** It waited in the offline queue, which sends its next message when this one is through. */
  fromQueue?: boolean
  /** Nothing but thanks: what waits for a yes goes on waiting for it. */
  isThanks?: boolean
  /** Nobody is looking at the chat, so nothing can be asked there. */
  background?: boolean
}

/** How a turn ended. One without an ending was dealt with by a feature, which has said what there is to say. */
export type Ending = 'landed' | 'stopped' | 'connection-lost' | 'broken'

/**
 * One turn, from Send to the saved reply. Each stage adds its group of values to the same record and reads only the
 * groups before it; what must outlive the page stands on the chat and its messages.
 */
export interface Turn {
  order: Order
  text: string
  files: Attachment[]
  chatId: string | null
  /** The user's message. */
  message: Message | null
  /** The message reached the server. */
  confirmed: boolean
  /** A later run finishes the turn, so the message keeps its "sending". */
  pending: boolean
  ending?: Ending
  generation?: Generation
  /** What was carried out of the message, as a model writes its orders. */
  done?: string[]
  /** The next look whether the message still says "sending". */
  deadline?: ReturnType<typeof setTimeout>
}

export interface TurnInChat extends Turn {
  chat: Chat
}

export interface RunningTurn extends TurnInChat {
  generation: Generation
  runId: string
  startedAt: number
}

export interface TurnWithFiles extends RunningTurn {
  /** Full pictures and texts, in the order in which they were attached. */
  readable: Attachment[]
  failed: Attachment[]
  filesOnly: boolean
}

export interface PreparedTurn extends TurnWithFiles {
  /** What the message means, once it is known. Null where nobody could tell. */
  reading?: Reading | null
  /** What is done once the answer stands there. */
  afterwards?: Deed[]
  /** What a model has said when it was asked whether its orders are meant: it isn't asked twice. */
  meant?: Map<string, boolean | null>
  /** What a quick model has ordered and the user doesn't want, so far. */
  left?: Left[]
}

export interface UnderstoodTurn extends PreparedTurn {
  reading: Reading | null
  understanding: Understanding | null
}

export interface DispatchedTurn extends UnderstoodTurn {
  dispatch: Dispatch
  /** An ordinary answer, as far as is known: nothing else has to be run or looked up for it. */
  plainChat: boolean
}

export interface Compared {
  /** For the model. */
  text: string
  names: [old: string, now: string]
  changes: readonly Change[]
}

export interface AnsweringTurn extends DispatchedTurn {
  /** The answer under construction; it enters the chat when it lands. */
  answer: Answer
  fileContext: string
  /** They were told whole, so the next question will come with the same words. */
  filesStay: boolean
  /** Files of which the model was shown a part. */
  cutFiles?: readonly string[]
  /** Those that a model was told of. */
  filesTold?: readonly KnownFile[]
  /** What was worked out of the tables in them. */
  figures?: string
  /** Two versions of one text, and where they say something else. */
  compared?: Compared | null
  /** The files belong to an earlier message. */
  filesFromBefore: boolean
  /** The question as the model is asked it. */
  question: string
  toolContext: string
  /** Nobody has looked at the pictures of the question. */
  unseen?: true
  /** What somebody else has seen in them. */
  seen?: string
  /** Links in what was read that the model has followed by itself. */
  followed?: string[]
  /** The mails that tools have read. */
  writtenBy?: readonly Sent[]
  /** What was said in other chats, and looked up for this one. */
  recalled?: readonly Message[]
  /** The app has added to the answer what it has done itself. */
  isDeedTold?: true
  /** The part of it that tools have found for this very message. */
  results?: string
  /** What the question may be about: the page that is open beside the chat, or those that were read before. */
  beside?: { text: string; sources: Source[]; isOpen?: true }
  /** What the app writes itself: `isFirst` where it stands above whatever a model adds to it, which may answer the `rest`. */
  known?: { line: string; facts: readonly Fact[]; isFirst?: true; rest?: string }
  /** What it has ordered behind a look-up. */
  orderedLate?: Written[]
  /** Its orders are carried out once: after a look-up many a model orders it again. */
  hasOrdered?: true
  /** What it has ordered only others may want, and nothing of it was done. */
  isRefused?: true
  /** Something else than the model has answered: a picture, a run, a page. */
  answered: boolean
  /** And that was another model, which has looked at a picture or read its pages: what stands there may have told it what to say. */
  isOfOther?: true
  /** No model has answered, so what was found for it is shown as it is. */
  isUnwritten?: boolean
  /** What has been streamed so far. */
  partial: string
}

export interface Dispatch {
  /** A feature has dealt with the message and posted what there is to say. */
  handled: boolean
  /** The build was put into the queue. */
  queued?: true
  preDetectedTools?: ToolRequest[]
  vaultToolCtx?: string
  findings?: Findings
  /** The part of the message that is still to be answered. */
  rest?: string
  /** The answer becomes such a file. */
  makes?: PaperKind
  /** The answer is kept: this is what is ordered once it stands there. */
  keeps?: Understanding
  /** What the app itself says first. Where nothing was found beside it, that is the whole answer. */
  told?: string
  /** Buttons below the answer. */
  offers?: readonly ReplyOption[]
  /** What the answering model must know of what was done, so that it claims nothing else. */
  note?: string
  /** What the app can say by itself, where no model answers. */
  otherwise?: string
  /** Has the site of the page that was read searched for the answer. The model has been told how to ask for it. */
  lookFurther?: () => Promise<void>
}

/** A road to an answer goes on to the next one, or has ended the turn. */
export type Outcome = 'next' | 'ended'

/** A promise only when there is something to wait for: callers count on a turn being registered at once. */
export type After<Made extends Turn> = Made | 'ended' | Promise<Made | 'ended'>

export interface Stage {
  name: string
  run(turn: Turn): After<Turn>
}

/** A list of stages in which each gets what those before it have made: one that is put in too early does not compile. */
export class Way<Made extends Turn> {
  readonly stages: Stage[]

  constructor(stages: Stage[] = []) {
    this.stages = stages
  }

  /** The stage gives back the turn with what it has added, or ends it. */
  next<Next extends Made>(name: string, run: (turn: Made) => After<Next>): Way<Next> {
    return new Way([...this.stages, { name, run: run as Stage['run'] }])
  }
}
