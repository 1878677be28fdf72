import type { Chat } from '#core/records'
import type { Understanding } from '#wishes/intents'
import type { Mark } from '#wishes/said'

/** What an order holds, by the names of the columns in `told` and of the parts in a form, such as `what` and `time`. */
export type Found = Readonly<Partial<Record<string, string>>>

/** What a branch of the dispatcher is given. The rest is filled in by itself. */
export type Order = Pick<Understanding, 'intent'> & Partial<Understanding>

/**
 * Something that people tell the app to do. A row needs a `name`, `told`, and `order` or `act`. In all of them, `found` is what was ordered, and
 * `clause` the part of the message that orders it.
 */
export interface Wish extends ForModels, ByWords, PutRight, Allowed, CarriedOut {}

/** What is a model told of it? */
interface ForModels {
  /** One small English word: a model orders it by a block of that name. */
  name: string
  /** The columns of the block, each with what it holds. The fewer, the better. */
  told: Readonly<Record<string, string>>
  /** Columns for what is seldom said: for quick models, and for one at home where the words speak for this wish. */
  more?: Readonly<Record<string, string>>
  /** Told with every question, at some 15 tokens each: for the ten that people want most. */
  isCommon?: boolean
  /** Of the others models are told the name, with this beside it. Without it, only those that ask for more. */
  brief?: string
  /** It only leads there: what its words speak for is told next, as `look` for “setting: dark mode”. */
  leads?: true
  /** What a model has to know besides, to order it with this message. */
  hint?(message: string, chat?: Chat): string | Promise<string>
  /** What is there by name, since the user may call it in another language. */
  names?(): readonly string[]
  /** Whether the app can do it now. */
  isThere?(): boolean
  /** Where somebody has to be asked first whether it is there. */
  untilKnown?(): Promise<unknown>
}

/** Which words order it, without a model? */
interface ByWords {
  /** Sets of word classes, such as `list put`: a model is then told of it beside the question. */
  signs?: readonly string[]
  /** So does what the chat holds: "And the year before?" goes on from a search. */
  isNear?(chat: Chat, message: string): boolean
  /** Whole messages as word classes in a row (`forms.ts`), carried out without a model … */
  sure?: readonly string[]
  /** … unless this has a doubt, */
  isSure?(found: Found, clause: string, chat?: Chat): boolean
  /** … or another wish may be meant as well, */
  contends?(clause: string): boolean
  /** … or they make sense only beside what was said before. */
  leavesOpen?(found: Found, clause: string, chat?: Chat): boolean
  /** Nor need they be built like an order: it only shows something, answers, or is wished by telling it. */
  needsNoOrder?(found: Found, clause: string, chat?: Chat): boolean
  /** Whoever tells it orders it, where a model has read it: "Ran 5 km" */
  isStated?(found: Found, clause: string): boolean
  /** Which verbs order it, where its signs have none. */
  verbs?(found: Found): readonly Mark[]
  /** What may stand before a colon: all behind it is kept, as `what` beside that `head`. */
  heads?: readonly string[]
  /** "Note about Tom: …" is called "Tom". */
  isCalledBySubject?: true
  /** It may be ordered along with files. */
  takesFiles?: true
  /** Where one word orders several things: the same message as orders that each have that word. */
  repeated?(message: string): readonly string[] | null
  /** It names nothing of its own: right beside another order of its kind it is said of that one. */
  isPart?(found: Found, clause: string, chat?: Chat): boolean
  /** Wishes that are part of it right behind it: "Open YouTube and search for cats". With its own name, all is done in one go. */
  holds?: readonly string[]
}

/** What does an order mean, and is that all of it? */
interface PutRight {
  /** Columns that models leave out or mix up, put right before anybody judges the order. */
  settles?(found: Found): Found
  /** Its name is what many a model calls another wish by, as “change” for a note: that one, with its columns. */
  rather?(found: Found): { name: string; found: Found } | null
  /** The message says the opposite: "No jam left" takes none off the list. `all` are the orders for it. */
  asSaid?(found: Found, message: string, all: readonly Found[]): Found
  /** What its words have found, in the columns of `told`, as models are shown it later. */
  inColumns?(found: Found, clause: string, chat?: Chat): Found
  /** Where a capable model has filled its columns, the message isn't read for it once more. */
  tellsAll?(found: Found): boolean
  /** The column that names what is there. */
  pointsTo?: string
  /** Where not just one thing is called so: a model then tells which is meant. */
  unmet?(found: Found, clause: string, chat?: Chat): Unmet | null
  /** Where nothing is named, the app asks which, and shows what is there. */
  asksWhich?: true
  /** "It" is what its chat is about, whatever was said last. */
  isAtHand?(found: Found, chat: Chat): boolean
  /** Its name may be the model's own: "Wake up", for "Weck mich um 6". */
  namesItself?(message: string): boolean
  /** What one order names, each by itself: two things to do are two tasks. */
  apart?(found: Found, clause: string): readonly Found[]
  /** Another order of the message does this as well: "Done, tomorrow at 7 again" ends nothing first. */
  isDoneBy?(found: Found, others: readonly Found[], clause: string): boolean
  /** Of two such things in a message, a small model may have taken up one … */
  mayBeHalf?(message: string): boolean
  /** … and this part wants another of its kind. */
  isLeft?(found: Found, part: string, chat?: Chat): boolean
  /** The same words order another wish too: "Got the canes, 23.75" is said of the list as well. */
  alsoSaidOf?(message: string): { wish: string; text: string }
}

/** May it be done, at once or after a question? Serious is all that doesn't say that it is harmless. */
interface Allowed {
  /** Whether the message speaks of it. If not, the model that has ordered it is asked once more. */
  isMeant?(found: Found, message: string, chat?: Chat): boolean
  /** Whether there is what it needs, such as a file to change. */
  isPossible?(found: Found, message: string, chat?: Chat): boolean
  /** It only looks something up, so that a question may want it too. */
  reads?(found: Found): boolean
  /** It takes minutes, or costs: it needs the user's own words, though it only looks something up. */
  isLong?: true
  /** It gives something new beside what is there: nothing is lost where nobody wanted it. */
  makes?(found: Found): boolean
  /** It stays on this device, and one tap takes it back. All else always needs the user's own words. */
  isHarmless?(found: Found): boolean
  /** It can't be taken back, so the user has to have said the name. */
  isFinal?(found: Found): boolean
  /**
   * It deletes, ends, empties or publishes. Once strangers have had their say the user is asked before, unless their own words have one of `by`
   * (`take offWeb`: both) and name the thing in the column `of`, and in `which` the time of many.
   */
  ends?(found: Found): { by: readonly string[]; of?: string; which?: string } | undefined
  /** Columns whose text may be a stranger's: “the ingredients”. Never those that say what is done, to what, for whom or where. */
  quotes?(found: Found): readonly string[]
  /** Nothing of a page or a mail gets into it, and it asks before anything leaves. */
  isOwn?: true
  /** What it keeps is to be done one day, told to models ever after, or added up. */
  keeps?: 'deeds' | 'fact' | 'figures'
  /** What it keeps are things in a row, and people speak of each by itself: "No wine" leaves the crisps. */
  holdsThings?: true
  /** It shows what it is going to do, and waits for a yes … */
  asks?: true
  /** … or the branch that carries this order out does: nobody is asked twice. */
  asksThen?(found: Found): boolean
  /** The button that does it, below an answer to a message that may have wanted it. */
  offer?: string | ((found: Found) => string)
}

/** Who does it? */
interface CarriedOut {
  /** A branch of the dispatcher, which is given this. `beside` is what else the message orders. */
  order?(found: Found, clause: string, chat?: Chat, beside?: readonly Wish[]): Order
  /** Or the room itself, with what is said of it in the chat. */
  act?(found: Found, chat: Chat): Done | Promise<Done>
  /** What it says are the app's own words. All else is shown, and kept in mind, as a stranger's. */
  isOwnAnswer?: true
  /** Or a tool of the same name, and the model goes on from what it has found. */
  isTool?: true
}

/** True where the room has said it, '' where there was nothing to be done. A note is for the model, which then answers the message. */
export type Done = string | true | { note: string }

export interface ThingThere {
  title: string
  /** What else may tell which one it is, such as what it says. */
  about?: string
  /** When it comes, in the app's own words. */
  when?: string
}

/** Names that nothing has, or that may be said of several: "die Tonne" may be "Put the bins out". */
export interface Unmet {
  names: readonly string[]
  there: readonly ThingThere[]
  /** The same order, with what is meant by its own name. */
  meant(those: readonly string[]): Found
  /** Without one of them it could only be guessed: where a model says "none", it answers in words. */
  isGuess?: true
}

/** One thing that is to be done. */
export interface Deed {
  /** The part of the message that orders it. */
  text: string
  /** The same in the user's words, where a model has put it into its own: they tell the language of the answer. */
  heard?: string
  understanding: Understanding
  /** The same as a model writes it, so that it later reads its own form. */
  block?: string
  /** It changes something that is there: at once, or after a question of its own. */
  changes?: 'at once' | 'with a yes' | undefined
  /** The user is shown first what it would keep. */
  isYetToRead?: true
  /** Takes back what it is done instead of. */
  makesRoom?(): Promise<unknown>
}
