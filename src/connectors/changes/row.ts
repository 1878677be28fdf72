import type { ConnectorAnswer, Parameters } from '#connectors/ask-service'
import type { ChangesSays } from '#connectors/changes/says'
import type { Thing } from '#connectors/changes/thing-meant'
import type { Chat } from '#core/records'
import type { Attachment } from '#files/attachment'

/** By what it is seen that a change has landed. `op` reads the service again. */
export type Proof =
  /** The service says nothing but that it has heard. */
  | { kind: 'said' }
  /** It has only said so, too, but can be asked for the thing itself: that is not to be as it was, or not to be there any more. `isSo` tells it of what was found, and null where that says nothing. */
  | { kind: 'seen'; op: string; isGone?: true; isSo?(there: unknown, write: Write): boolean | null }
  /** The answer itself says so: the field is true, or there. */
  | { kind: 'result' | 'hasField'; field: string }
  | { kind: 'gone'; op: string }
  /** The field is what was sent as `value`, or `equals`. */
  | { kind: 'match'; op: string; field: string; value?: string; equals?: string }
  /** The first of these that was sent reads back as it was sent. */
  | { kind: 'changed'; op: string; fields: readonly string[] }
  /** The list holds what was sent as `entry`, or `entry` itself. */
  | { kind: 'contains'; op: string; field: string; entry: string }
  | { kind: 'increased'; op: string; field: string }
  /** The document says `value`, and `gone` no longer. */
  | { kind: 'text'; op: string; value: string; gone?: string }
  /** The rows that were sent stand at the end of a range, or at its beginning. */
  | { kind: 'rows'; op: string; at: 'end' | 'start' }

/** One change that can be ordered in a chat. What it takes, and which permission governs it, stands in the service's leg. */
export interface WriteRow {
  /** As the question about it begins: "Create an issue". */
  name: string
  proof: Proof
  /** What can't be got back. */
  warning?: string
  /** By whose entry in the leg it is governed, where it takes several calls. */
  leg?: string
  /** Those calls. */
  send?(write: Write): Promise<ConnectorAnswer>
  /** A photo or a video goes with it, or any file. */
  takesMedia?: true | 'any'
  /** Where it isn't what the leg marks with a star. */
  needs?: readonly string[]
  /** Something has to be named that is to be different. */
  edits?: true
  /** What a model may say besides, to tell which thing is meant. It isn't sent. */
  hears?: readonly string[]
  /**
   * Finds it among the latest of its kind, when nobody knows whether the order has arrived. `since` names a time in
   * milliseconds, for what may well be called the same as an earlier one: it has to be later than `before`.
   */
  lookFor?: { op: string; field: string; value: string; since?: string }
  /** The text that can be put right on the question itself. What stands there at the yes is sent. */
  corrects?: string
  /** What is said when it is done. */
  done?(write: Write): string
}

/** What a model has understood of a change, with its values by their own names. */
export interface WriteWish {
  service?: string
  /** The address of one, where several have signed in there. */
  account?: string
  op?: string
  /** In `named` stands what the user has called the thing, where a model has only its id. */
  args?: Record<string, unknown>
  /** The mail that it answers, which the user reads before they say yes. */
  answered?: { label: string; value: string }
}

/** Looks something up at one service. */
export type Read = (op: string, params?: Parameters) => Promise<ConnectorAnswer>

/** A change on its way, from what was said to what has come of it. */
export interface Write {
  chat: Chat
  /** What came with the message. */
  files: readonly Attachment[]
  /** The order as the user has written it. */
  said: string
  /** What is said of it, in the user's language. */
  words: ChangesSays
  service: string
  op: string
  row: WriteRow
  /** By the names that the service's leg has for them. */
  values: Record<string, unknown>
  /** What is changed, as the user knows it. */
  target: string
  /** What has not gone with it, said behind "Done". */
  note?: string
  /** How it stood before: the number or the text that has to change. */
  before?: unknown
  /** What the service has answered. */
  answer: Record<string, unknown>
  /** Looks something up, at this service unless another is named. */
  read(op: string, params?: Parameters, service?: string): Promise<ConnectorAnswer>
  /** Does a part of it. */
  call(op: string, params: Parameters): Promise<ConnectorAnswer>
}

/** How the changes of one service are prepared and looked after. */
export interface Changes {
  rows: Readonly<Record<string, WriteRow>>
  /** What is there by a name, where other services hold such things as well. */
  things?(read: Read, name: string): Promise<Thing[]>
  /** What it says when something is done it says in every language. */
  speaksAll?: true
  /** What small models call them besides, in small letters, with what that says already. */
  also?: Readonly<Record<string, { op: string; values?: Record<string, unknown> }>>
  /**
   * Finds out what is meant, reading where a name has to become an id. What it says ends the matter, and null when
   * the user was asked something and has gone on instead.
   */
  prepare?(write: Write): Promise<string | null | undefined> | string | undefined
  /** After the yes, and before anything is sent. What it says ends the matter. */
  beforeSending?(write: Write): Promise<string | undefined>
  target(write: Write): string
  /** What else comes of it, below the question: who hears of it, for one. */
  aside?(write: Write): string
  /** Of what is sent, what tells nobody anything. */
  unsaid?(write: Write): readonly string[]
  /** With what the service is asked for the thing that was changed. */
  place(write: Write): Parameters
  /** With what it is asked for the thing itself. */
  itself?(write: Write): Parameters
  /** The record itself, where the answer holds several. */
  recordIn?(result: unknown, write: Write): unknown
  /** Where the thing can be looked at, unless the service has said so. */
  linkTo?(write: Write): string
}
