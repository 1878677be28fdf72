import type { Chat } from '#core/records'
import type { Understanding } from '#wishes/intents'
import type { Mark } from '#wishes/said'

/** What an order holds, by the names of the columns in `told` and of the parts in a form, such as `what` and `time`. */
export type Found = Readonly<Partial<Record<string, string>>>

/** What a branch of the dispatcher is given. The rest is filled in by itself. */
export type Order = Pick<Understanding, 'intent'> & Partial<Understanding>

/** Something that people tell the app to do. */
export interface Wish {
  /** One small English word. A model that answers gives the order as a block of that name. */
  name: string
  /** The columns of the block, each with what it holds, as a model is told it. The fewer, the better. */
  told: Readonly<Record<string, string>>
  /** Columns for what is seldom said. A quick model is told of them, and one at home where the words speak for this wish. */
  more?: Readonly<Record<string, string>>
  /**
   * It only leads to where something is done. What its words speak for is told to the model that has ordered it: “setting: dark mode” is a
   * look that the app takes on by itself.
   */
  leads?: true
  /** Told with every question, so it costs each of them some 15 tokens: for the ten that people want most. */
  isCommon?: boolean
  /**
   * Of those that aren't so common, every model is told the name alone, and this where the name doesn't speak for itself. Its columns follow once
   * a model orders it. Without it, a model learns of it where the message speaks of it, or asks for more.
   */
  brief?: string
  /**
   * Some models leave out a column, or write one in the place of another. It is put right once, before anybody judges the order: what is
   * carried out is then exactly what was judged.
   */
  settles?(found: Found): Found
  /**
   * Where the message says the opposite of what a small model has ordered: "No jam left" takes none off the list. `all` are the orders for it.
   */
  asSaid?(found: Found, message: string, all: readonly Found[]): Found
  /** Another order for the same thing does this as well: "Done, tomorrow at 7 again" ends nothing first. `others` are those of the message. */
  isDoneBy?(found: Found, others: readonly Found[], clause: string): boolean
  /**
   * What its words have found, in the columns of `told`. An order that is shown to a model without the name of its list, or that has taken
   * something off and doesn't say so, would be one to put things on the first list there is.
   */
  inColumns?(found: Found, clause: string, chat?: Chat): Found
  /** Whether its columns hold all that it takes. Where a capable model has filled them, the message isn't read for it once more. */
  tellsAll?(found: Found): boolean
  /** Which verbs order it, where its signs have none. */
  verbs?(found: Found): readonly Mark[]
  /**
   * It deletes, ends, empties or publishes something. Once strangers have had their say the user is asked before, unless their words have
   * one of these and name that very thing: `take offWeb` are two that belong together. `of` is the column with its name, and
   * `which` the one that says which time of many it is.
   */
  ends?(found: Found): { by: readonly string[]; of?: string; which?: string } | undefined
  /**
   * The columns whose text may come from a mail or a page, where the user leaves it open: “the ingredients”. It is kept or shown, and never
   * says what is done, to what, for whom or where.
   */
  quotes?(found: Found): readonly string[]
  /** The column that names what is there. */
  pointsTo?: string
  /** "It" is what its chat is about, whatever was said last. */
  isAtHand?(found: Found, chat: Chat): boolean
  /** Where nothing is named, the app asks which one is meant, and shows what is there. */
  asksWhich?: true
  /** What it keeps is to be done one day, told to models ever after, or added up. */
  keeps?: 'deeds' | 'fact' | 'figures'
  /** What it keeps are things in a row, and people speak of each by itself: "No wine" leaves the crisps. */
  holdsThings?: true
  /** Sets of word classes that speak for it, such as `list put`. It is then named again beside the question. */
  signs?: readonly string[]
  /** Whole messages that can mean nothing else, as classes in a row. They are carried out without a model. */
  sure?: readonly string[]
  /** What may stand before a colon: all behind it is then what is to be kept, as `what` beside that `head`. */
  heads?: readonly string[]
  /** "Note about Tom: …" is called "Tom". */
  isCalledBySubject?: true
  /** Without it, the app can always do this. */
  isThere?(): boolean
  /** What a model has to know besides, to order it with this message. */
  hint?(message: string, chat?: Chat): string | Promise<string>
  /** What is there by name: a model is told, since the user may call it in another language. */
  names?(): readonly string[]
  /** Where not just one thing is called as the order says: a model then tells which of what is there is meant. */
  unmet?(found: Found, clause: string, chat?: Chat): Unmet | null
  /** What one order names, each by itself: two things to do are two tasks. */
  apart?(found: Found, clause: string): readonly Found[]
  /** Where one word orders several things: the same message as orders that each have that word. */
  repeated?(message: string): readonly string[] | null
  /** Its name may be the model's own: "Wake up", for "Weck mich um 6". */
  namesItself?(message: string): boolean
  /** It can't be taken back, so the user has to have said the name. */
  isFinal?(found: Found): boolean
  /** Where somebody has to be asked first whether it is there: until then, `isThere` would wrongly say no. */
  untilKnown?(): Promise<unknown>
  /** What the chat holds speaks for it: "And the year before?" goes on from a search. */
  isNear?(chat: Chat, message: string): boolean
  /** Whether what its form has found leaves no doubt. Otherwise a model reads the message. */
  isSure?(found: Found, clause: string, chat?: Chat): boolean
  /**
   * Whether what its words would keep makes sense only beside what was said before. They are held against this once the things
   * of the order before them have their names there.
   */
  leavesOpen?(found: Found, clause: string, chat?: Chat): boolean
  /** It names nothing of its own: right beside another order of its kind it is said of that one. */
  isPart?(found: Found, clause: string, chat?: Chat): boolean
  /**
   * Whether it needs no order: it only shows something, is wished by telling it ("The passport is done"), or answers what
   * was asked.
   */
  needsNoOrder?(found: Found, clause: string, chat?: Chat): boolean
  /** It may be meant as well: then words alone carry out nothing, and a model decides. */
  contends?(clause: string): boolean
  /** Whether there is what it needs, such as a file to change. What isn't possible is left undone, whoever orders it. */
  isPossible?(found: Found, message: string, chat?: Chat): boolean
  /** Whether the message speaks of it. Where it doesn't, the model that has ordered it is asked once more. */
  isMeant?(found: Found, message: string, chat?: Chat): boolean
  /** Whoever tells it orders it: "Ran 5 km", "The passport is done". */
  isStated?(found: Found, clause: string): boolean
  /** A tool of the same name runs for it, and the model goes on from what it has found. */
  isTool?: true
  /** The button that does it, below an answer to a message that may have wanted it. */
  offer?: string | ((found: Found) => string)
  /**
   * Names of wishes that are a part of it where they are said right behind it: "Open YouTube and search for cats". With its
   * own name, all that is said of it is done in one go.
   */
  holds?: readonly string[]
  /** Whether a part of the message wants another of its kind than the one that was ordered. */
  isLeft?(found: Found, part: string, chat?: Chat): boolean
  /** Of two such things in a message, a small model may have taken up one. */
  mayBeHalf?(message: string): boolean
  /** The message orders another wish as well, in the same words: "Got the canes, 23.75" is said of the list, too. */
  alsoSaidOf?(message: string): { wish: string; text: string }
  /** It is about files, and may be ordered along with them. */
  takesFiles?: true
  /** It gives something new beside what is there, so that nothing is lost where nobody wanted it. */
  makes?(found: Found): boolean
  /** It shows the user what it is going to do, and waits for a yes. */
  asks?: true
  /** So does the branch that carries this order out: nobody is asked twice. */
  asksThen?(found: Found): boolean
  /**
   * It is done where the user has said, by the user's own words: nothing of a page or a mail gets into it. Whoever does it asks
   * before anything leaves.
   */
  isOwn?: true
  /** It only looks something up, so that a question may want it too. */
  reads?(found: Found): boolean
  /** It works for minutes, or costs. So it needs the user's own words as well, though it only looks something up. */
  isLong?: true
  /**
   * It stays on this device, and one tap takes it back. All else is serious, also where nothing is said here: that needs the user's own
   * words always, and not only where others are known to have had their say.
   */
  isHarmless?(found: Found): boolean
  /** `clause` is the part of the message that gives the order, and `beside` what else is ordered there. */
  order?(found: Found, clause: string, chat?: Chat, beside?: readonly Wish[]): Order
  /**
   * Instead of `order`, for what no branch of the dispatcher does: the room does it, and this is said in the chat. True
   * where the room has said it, nothing where there was nothing to be done. A note is for the model, which then answers the message.
   */
  act?(found: Found, chat: Chat): Done | Promise<Done>
  /** What `act` answers are the app's own words. All else is shown, and kept in mind, as what strangers may have written. */
  isOwnAnswer?: true
}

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
  /** Takes back what it is done instead of. */
  makesRoom?(): Promise<unknown>
}
