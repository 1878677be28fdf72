import { lastRead, nameRead } from '#turn/orders/as-read'
import { asPointed, isPointing, openTo } from '#turn/others/anew/gaps'
import { answerRead } from '#turn/others/anew/read-here'
import { asShown, withRead } from '#turn/others/anew/values/as-shown'
import {
  asKept,
  type Filler,
  fact,
  type Gap,
  kept,
  onlyIfTold,
  onlyRead,
  otherWords,
  textBy,
  toDoEachTime,
  withoutCutParts,
  withoutOtherDeeds,
  withPlace,
} from '#turn/others/anew/values/fill-text'
import { thingsToAdd, thingsToTake } from '#turn/others/anew/values/list-things'
import { mailText, whoHasWritten } from '#turn/others/anew/values/mail-text'
import { nameSaid, nameThere, reminderMeant } from '#turn/others/anew/values/names-meant'
import { orderedBefore } from '#turn/others/anew/values/ordered-before'
import { valuesFrom } from '#turn/others/anew/values/service-values'
import { siteFrom } from '#turn/others/anew/values/site-read'
import { entry } from '#turn/others/anew/values/sum-told'
import { timeFrom } from '#turn/others/anew/values/time-read'
import { withPlaceRead } from '#turn/others/read-where'
import type { Written } from '#wishes/blocks'

// From where each kind of value may come that the user's own words leave open, as the text in “remind me of it”. Whoever has ordered it first has read strangers, and may
// do what these say: so what stands there only shows what is meant. It is taken as it stands in two cases: where it says no more than the user has read, or
// where they see it before anything comes of it.

const kinds = {
  // What is kept

  /** The line that was read, word for word, and whose it is */
  text: textBy(...kept),
  /** The same of what is to be done, without anything else that a letter wants done */
  deed: textBy(withoutOtherDeeds, ...kept),
  /** The same, and nothing where no address or no number was told that could be noted */
  note: textBy(asKept, onlyIfTold, withPlace),
  /** The same, or what the user puts right of a fact that they have just told */
  fact,
  /** The things that the line names, and no other one that a letter wants to have bought */
  thingsToAdd,
  /** When the line says it is, or so long before that. An hour that the user has said stays, and of two days they choose one. */
  time: timeFrom,
  /** A number to be counted: said, read in the line that is meant, or reckoned from these */
  sum: entry,

  // What is there, and is changed, moved or taken away. No letter names it.

  /** As the user calls it, or else what they have dealt with last */
  name: nameThere,
  /** The same, also by a word that they have said before */
  nameSaid,
  /** The same of reminders. Which one it is they are asked where they have said no word of it. */
  reminder: reminderMeant,
  /** What the line or the message names, of what stands on the list */
  thingsToTake,
  /** The words of the reminder as they are, with what was said or read among them */
  otherWords,

  // What goes out, or is done elsewhere. All of it is shown before.

  /** To whom: who has written the mail that is meant */
  writer: whoHasWritten,
  /** The draft that was read, or the user's own words */
  message: mailText,
  /** An event, or what else a service takes: each value is one of these kinds. */
  values: valuesFrom,
  /** An address on the web that stood there to the letter */
  site: siteFrom,
  /** What nobody sees, as the account in a code to scan: it stands in the letter that is meant, or is the user's own. */
  hidden: textBy(onlyRead),

  // What is only made, asked or told from it

  /** As it was read */
  read: ({ value, turn }) => withPlaceRead(withRead(value, answerRead(turn.chat)), turn),
  eachTime: toDoEachTime,
  asked: ({ value, turn }) => (isPointing(value) && lastRead(turn.chat)) || asPointed(value),
  drawn: textBy(asShown),
  built: textBy(withoutCutParts),
  /** A few words that were said or read */
  title: ({ value, first, turn }) => (isPointing(value) ? nameRead(first, turn.chat) : asPointed(value)),
  /** The user's own words, and nothing instead of the gap */
  own: ({ value }) => asPointed(value),
  /** As whoever has read all has ordered it: the user sees it before anything comes of it. */
  first: textBy(),
} satisfies Record<string, Filler>
type Kind = keyof typeof kinds

type Columns = Readonly<Record<string, Readonly<Record<string, Kind>>>>

/** By wish and column: texts that others may have written, since the wish `quotes` them */
const texts: Columns = {
  reminder: { time: 'time', what: 'deed' },
  planned: { time: 'otherWords' },
  remember: { what: 'fact' },
  note: { what: 'note' },
  idea: { what: 'text' },
  goal: { what: 'deed', done: 'text' },
  track: { what: 'deed' },
  progress: { what: 'text' },
  edit: { text: 'text' },
  log: { what: 'sum' },
  list: { what: 'thingsToAdd' },
  mail: { who: 'writer', text: 'message' },
  picture: { what: 'drawn' },
  qr: { content: 'hidden' },
  app: { app: 'built' },
  change: { change: 'built' },
}

/** These say what is done, to what or where. */
const orders: Columns = {
  planned: { time: 'time', what: 'reminder' },
  service: { values: 'values' },
  list: { what: 'thingsToTake' },
  correct: { what: 'nameSaid' },
  records: { what: 'nameSaid' },
  tell: { what: 'read' },
  background: { question: 'asked' },
  routine: { what: 'eachTime' },
  space: { about: 'title' },
}

function kindOf({ wish }: Written, column: string, isText: boolean): Kind {
  if (isText) return texts[wish.name]?.[column] ?? 'first'
  return orders[wish.name]?.[column] ?? (column === 'site' ? 'site' : column === wish.pointsTo ? 'name' : 'own')
}

/** What comes in the place of a gap. “The same” is what the user has had done, whatever was read since. */
export function valueFor(gap: Gap): string {
  const { order, column } = gap
  const isText = openTo(order).includes(column)
  return (isText && orderedBefore(gap)) || kinds[kindOf(order, column, isText)](gap)
}
