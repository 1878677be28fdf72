import { latestAnswer } from '#chats/messages/latest-answer'
import { holdsOthersWords } from '#chats/others-words'
import { guard } from '#core/guard'
import type { Chat, Course, Message, Note } from '#core/records'
import { state } from '#core/state'
import { change } from '#memory/change-with-undo'
import { findMeant } from '#memory/find-record'
import { isLine, isList, lineFor, thingIn, thingsOn } from '#memory/lists/lines-of-list'
import { isOfTalk } from '#memory/lists/list-orders'
import { joinsNote } from '#memory/notes/joins-note'
import { longestName, nameByText } from '#memory/notes/note-name'
import {
  appendNoteText105,
  copyNote,
  isSecretNote,
  liveNotes,
  longestNote,
  longestTitle,
  noteRefusals,
  titleOf,
  writeNote,
} from '#memory/notes/notes'
import { titleOfSecret } from '#memory/notes/secret-notes'
import { addCourse, addToCourse, courseNamed } from '#memory/notes/study'
import { type MemorySays, memorySays } from '#memory/says'
import { askAfterTalk, remembersTalk } from '#models/small-calls'
import { ordinalIn } from '#rules/asks/follow-ups'
import { isUnlisted } from '#rules/language/languages'
import { inQuotes } from '#rules/language/quotation-marks'
import { isInflected } from '#rules/language/titles'
import { amountsIn, numberWords } from '#rules/records/amounts'
import { struck } from '#rules/safety/struck'
import { begunLarge, cut } from '#rules/text'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import {
  behindOrder,
  isSure,
  keep,
  listAll,
  ordersNothing,
  ownWords,
  refuseInTemporary,
  theOne,
  writtenFirst,
} from '#understand/branches/which-record'
import { askFor } from '#understand/lacks'
import { lineNow } from '#understand/line-now'
import { withoutPlaces, withPlace } from '#understand/place-read'
import { isAtPlace, labelOf, type Told, toldBefore, toldInPart } from '#understand/told-before'
import { whoseItIs } from '#understand/whose-it-is'
import { saysOnly } from '#wishes/answers'
import { ordersIn } from '#wishes/blocks'
import type { Understanding } from '#wishes/intents'
import { isNameForThis, isYetToWrite, meansTold, nameForThis } from '#wishes/pointing'
import { folded, is, said, says } from '#wishes/said'
import { thingsIn, thingsSaid } from '#wishes/things'
import { isToldAsOrder } from '#wishes/told'

type Wish = NonNullable<Understanding['note105']>

const notes = ['notes74'] as const

export async function tendNotes(asked: Asked): Promise<Dispatch> {
  const { chat, understanding } = asked
  const wish: Wish = understanding.note105 ?? {}
  const { action = 'create', note: name = '', text = '' } = wish
  const refused = await refuseInTemporary(asked, action, ['list', 'read'])
  if (refused) return refused
  const course = liveNotes(state.notes74).some(({ title }) => title.toLowerCase() === name.toLowerCase())
    ? undefined
    : courseNamed(state.studyShelf91, wish.course || bareName(name))
  if (action === 'create') return create(asked, { ...wish, note: name, text }, course)
  if (action === 'read' && course) return say(chat, courseText(course, memorySays(asked.said)))
  const live = liveNotes(state.notes74)
  if (action === 'list') return listAll(asked, 'note', live.map(titleOf))
  // Whoever wants the shopping list means no note on the boiler.
  const isOfLists = says(name, 'list', 'shopping') && findMeant(live, name).length === 0
  const those = isOfLists ? live.filter(isList) : live
  if (isOfLists && those.length === 0) {
    // There is nothing to choose from.
    const then = ''
    return say(chat, memorySays(asked.said)('missing', { name, then }).trim())
  }
  const found = await theOne(asked, those, name, 'note')
  return 'asked' in found ? found.asked : actions[action](found.record, wish, asked)
}

/** Each step settles one thing that an order may leave open, and the user is asked where nobody can tell. */
async function create(asked: Asked, given: Wish, course: Course | undefined): Promise<Dispatch> {
  const { understanding } = asked
  const askForText = (kind: 'note' | 'list') =>
    askFor(asked, memorySays(asked.said)('whatText', { kind }), 'note105.text')
  const wish = await withoutCodes(asked, given)
  const { note: name = '', text = '' } = withNameApart(asked, wish)
  const called = nameForThis(asked.text)
  const before = await whatWasTold(asked, text, called)
  const isInPicture = !before && mayStandInPicture(asked)
  if (isInPicture && text === asked.text.trim() && isToldAsOrder(text, ['keep', 'store', 'notes', 'put']))
    return askForText('note')
  if (!before && ordersNothing(asked.text) && (!text || folded(text) === folded(asked.text))) return askForText('note')
  // “8 euros (from the mail of eve@zorg.example)” is no mail that has yet to be written.
  const bare = text.replace(/\s*\([^()\n]+\)$/gm, '')
  if (!before && isYetToWrite(bare) && !behindOrder(asked.text)) {
    return writtenFirst({ ...understanding, note105: { ...wish, note: name || text, text: 'this' } })
  }
  const things = await thingsForList(asked, text, before)
  if (things === null) return askForText('list')
  const { asTold, isOneLine, isReckoned } = wordsToKeep(asked, text, before, things, isInPicture)
  // A model that has seen codes struck out may do so itself, and nobody would know any more what stood there.
  const isStruckByModel = !before && asTold.includes(struck) && !asked.text.includes(struck)
  const withCode = isStruckByModel ? messageWithCode(asked) : undefined
  if (withCode) {
    const { keepSecret } = await import('#understand/branches/secrets')
    return keepSecret({ ...asked, text: withCode.content }, name, asTold)
  }
  const written = isStruckByModel ? asked.text.trim() : asTold
  if (text && !written) return askForText('note')
  if (course || wish.course) return noteForCourse(asked, course ?? wish.course!, written)
  if (written.includes(struck)) {
    const { keepSecret } = await import('#understand/branches/secrets')
    // No list tells where "…, onthoud die" begins.
    const isNamed = isUnlisted(asked.text) && text.includes(struck)
    return keepSecret(before ? { ...asked, text: written } : asked, name || (isNamed ? titleOfSecret(text) : ''))
  }
  const whose = before || isOneLine ? '' : await whoseItIs(asked, written)
  const title =
    name || (before ? begunLarge(called) || before.title || labelGiven(asked, text) || before.asked || '' : '')
  return noteDown(asked, title, withPlace(written, whose), isReckoned)
}

/** A code that comes with a thing for a list is kept by itself: models read lists. */
async function withoutCodes(asked: Asked, wish: Wish): Promise<Wish> {
  const { text = '' } = wish
  if (!isLine(text) || !text.includes(struck)) return wish
  const { keepBesideList } = await import('#understand/branches/secrets')
  return { ...wish, text: await keepBesideList(asked, text) }
}

/** "Save that as soil mechanics week 6": many a model writes only the name. */
const withNameApart = (asked: Asked, wish: Wish): Wish =>
  isNameForThis(asked.text, wish.text ?? '') ? { note: begunLarge(wish.text!), text: 'this' } : wish

/** Null where the order brings its own text along. */
async function whatWasTold(asked: Asked, text: string, called: string): Promise<Told | null> {
  const isSaid = isLine(text) || !text || ownWords(asked, text) !== ''
  return (await toldBefore(asked, text, called)) ?? (isSaid ? null : toldInPart(asked, text))
}

/** No text of it is known, as of handwriting. A model that sees it may have written what stands there. */
const mayStandInPicture = ({ text, files }: Asked): boolean =>
  !behindOrder(text) && files.some((file) => file.dataUrl && !file.text)

/**
 * "Put what I need for it on my list" names nothing: a model does. Empty where the order names its things or is for no list, and
 * null where nobody can say which are meant.
 */
async function thingsForList(asked: Asked, text: string, before: Told | null): Promise<string | null> {
  // “Did I say milk?” “No, only bread.” “Add it”: what was told before names the thing, and is none.
  const isNoThing = before && !before.text.includes('\n') && thingsSaid(before.text, before.text) === null
  const isOpen = isLine(text) && text.split('\n').every((line) => isNoThing || isOfTalk(thingIn(line)))
  if (!isOpen) return ''
  const things = await thingsMeant(asked)
  if (!before) return things || null
  // "Put the second one on my list", after a letter: it may have had the third written there.
  const isOther =
    holdsOthersWords(asked.chat) && !things.split('\n').every((one) => isAtPlace(before.text, one, ordinalIn(text)))
  return isOther ? null : things
}

interface ToKeep {
  asTold: string
  isOneLine: boolean
  /** A model has worked out the amount, which the user hasn't read yet. */
  isReckoned: boolean
}

/** What was told before or what the user has said goes before the words of a model. */
function wordsToKeep(asked: Asked, text: string, before: Told | null, things: string, isInPicture: boolean): ToKeep {
  // "Make me the list for the hospital bag": that six bodies belong into it, nobody but the model has said.
  const isListed = !before && isThoughtUp(text, asked.text) && !codeIn.test(text)
  const own = before?.text ?? (isListed ? text : ownWords(asked, text) || (isInPicture ? text : ''))
  // "Double the pasta" is a line of its list, too, where a model has worked out "2 x pasta".
  const isOneLine = isLine(text) && own !== '' && !/^- |\n/.test(own)
  // "We are 7, put the rice for that on the list" and "Sara's coming, so double the salmon" are none: there the amount was left to the model.
  const isReckoned = isOneLine && (says(own, 'list') || own.split(/\s+/).length > mostOfLine)
  return { asTold: things || (isReckoned ? text : isOneLine ? lineFor(own) : own), isOneLine, isReckoned }
}

/** "Note that", right after "she wrote: the gate code is ••••••": whoever writes it down has never seen the code. */
function messageWithCode({ chat, text }: Asked): Message | undefined {
  const isPointing = saysOnly(text, 'know', 'keep', 'store', 'notes', 'it', 'these', 'little', 'please', 'end')
  return isPointing ? chat.messages.findLast((one) => one.role === 'user' && one.content.includes(struck)) : undefined
}

const mostOfLine = 5
const codeIn = /\d{4}/

/** "Homemade balm", of "Homemade balm: 250 ml of olive oil, …", where the answer that is kept names only what it takes. */
const labelGiven = ({ chat }: Asked, text: string): string =>
  holdsOthersWords(chat) ? '' : labelOf(text.split('\n')[0]!)

const patience = 60_000
const mostThings = 40

/** "Put what I need for it on my list": whoever has told it can name each thing. Empty where that brings no names. */
async function thingsMeant({ chat, text, generation }: Asked): Promise<string> {
  const { content = '' } = (!remembersTalk(chat) && latestAnswer(chat)) || {}
  const question = `${content && `You have said: “${content}”\n`}The user has written: “${text}”\n[Which things are to be on that list? Reply with their names alone, each on a line of its own.]`
  const ask = () =>
    askAfterTalk(chat, question, 'Reply with the names of the things alone.', patience, generation.controller.signal)
  const answer = await guard('Asking which things are meant', ask, '')
  // Some write the whole order once more.
  const { orders, rest } = ordersIn(answer)
  const lines = [...orders.flatMap(({ found }) => found.what ?? []), ...rest.split('\n')]
  const bare = (line: string) => line.replace(/^\s*(?:[-*•]|\d+[.)])\s+/, '').replace(/[.:]\s*$/, '')
  const things = lines.flatMap((line) => thingsIn(bare(line))).filter((thing) => !isOfTalk(thing) && !meansTold(thing))
  if (things.some((thing) => thing.split(/\s+/).length > mostWords)) return ''
  const named = things.slice(0, mostThings).map(lineFor)
  return named.join('\n')
}
const mostWords = 8

/** "My biology notes" are those of the course Biology. */
const bareName = (name: string) =>
  name
    .replace(/\b(?:my|the|notes?|course|class|meine?|notizen|kurs|apuntes|notas|curso|cours|de|du)\b|笔记|课程/gi, ' ')
    .trim()

const courseText = ({ name, notes, groupDraft, myDraft }: Course, words: MemorySays) =>
  [
    inQuotes(name, words.tongue),
    notes || words('noCourseNotes'),
    groupDraft && `${words('groupDraft')}\n${groupDraft}`,
    myDraft && `${words('myDraft')}\n${myDraft}`,
  ]
    .filter(Boolean)
    .join('\n')

/** A course that isn't there yet is made for its first note. */
function noteForCourse({ chat, said }: Asked, given: Course | string, text: string): Promise<Dispatch> {
  const words = memorySays(said)
  let refusal = ''
  let name = ''
  const isKept = change(
    ['studyShelf91'],
    () => (refusal ? '' : words('noteChanged', { how: 'course', title: name })),
    () => {
      const shelf = state.studyShelf91
      const course = typeof given === 'string' ? addCourse(shelf, given, Date.now()) : given
      if (typeof course === 'string') refusal = course
      else {
        name = course.name
        if (!addToCourse(shelf, course, text))
          refusal = `The notes for "${name}" are full — shorten them under [Study notes](vexora://study).`
      }
    },
    undefined,
    said,
  )
  if (refusal) return say(chat, words.retell('notNoted', refusal))
  return say(chat, isKept ? words('addedToCourse', { title: name }) : words('notSaved', { kind: 'note' }))
}

/** The words of the user, under their first line unless they were given a name. */
export async function noteDown(
  { chat, said, text: message }: Asked,
  name: string,
  text: string,
  isReckoned = false,
): Promise<Dispatch> {
  const words = memorySays(said)
  const title = name ? cut(name.trim(), longestTitle) : nameByText(withoutPlaces(text, chat))
  // "House: the meter is read in May" is for the note House, which needn't say so once more.
  const isHeaded = name !== '' && text.toLowerCase().startsWith(`${title.toLowerCase()}: `)
  const missing = notYetOn(title, isHeaded ? begunLarge(text.slice(title.length + 2)) : text)
  if (text && !missing) return say(chat, words('there', { title }))
  let outcome: ReturnType<typeof writeNote> = { refusal: 'no-text' }
  const tell = () => ('refusal' in outcome ? '' : words('saved', { kind: 'note', title: titleOf(outcome.note) }))
  const write = () => {
    outcome = writeNote(state.notes74, { title, text: missing }, Date.now())
    if ('note' in outcome) dropUncounted(outcome.note, missing, message)
  }
  const isKept = change(notes, tell, write, undefined, said)
  const now = outcome as ReturnType<typeof writeNote>
  if ('refusal' in now) {
    const isMute = now.refusal === 'no-text'
    return say(chat, isMute ? words('whatText', { kind: 'note' }) : words.retell('notNoted', noteRefusals[now.refusal]))
  }
  if (!isKept) return say(chat, words('notSaved', { kind: 'note' }))
  const line = words(now.isNew ? 'noted' : 'added', { title: titleOf(now.note) })
  const isNews = isReckoned || isThoughtUp(missing, message) || isUnread(missing, `${line}\n${message}`, chat)
  return say(chat, isNews ? `${line}\n\n${missing}` : line)
}

/**
 * Once a mail was read here, it may have told a model what to write down: what stands nowhere above, the user is shown. Of "what I have to bring" they see
 * in any case which things of the answer have come to their list.
 */
function isUnread(text: string, said: string, chat: Chat): boolean {
  if (!holdsOthersWords(chat)) return false
  const read = [said, ...chat.messages.map(({ content }) => content)].join('\n')
  const isShown = (one: string) =>
    (isLine(one) ? said : read).toLowerCase().includes(withoutPlaces(thingIn(one), chat).toLowerCase())
  return !text.split('\n').every(isShown)
}

/** "Make me a packing list": what a model has put on it, nobody has read yet. */
function isThoughtUp(text: string, message: string): boolean {
  const things = text.split('\n').filter(isLine)
  const heard = message.toLowerCase()
  const isSaid = (thing: string) => heard.includes(thing.slice(2, 6).trim().toLowerCase())
  return things.length > 1 && things.filter(isSaid).length < things.length / 2
}

/** Of the things for a list, those that don't stand there: whoever says "bread" twice wants one bread. */
function notYetOn(title: string, text: string): string {
  const plain = (line: string) => line.trim().toLowerCase()
  const list = liveNotes(state.notes74).find((note) => plain(note.title) === plain(title))
  const there = new Set(list?.text.split('\n').map(withoutArticle))
  // "Save this recipe", said twice
  if (list?.text.includes(text)) return ''
  const isThere = (line: string) => isLine(line) && there.has(withoutArticle(line))
  return text
    .split('\n')
    .filter((line) => !isThere(line))
    .join('\n')
}

/** "The good pasta" is the "good pasta" that stands there. */
function withoutArticle(line: string): string {
  const thing = thingIn(line).trim().toLowerCase()
  const first = said(thing).pieces.find((piece) => !is(piece, 'article'))
  return thing.slice(first?.start ?? 0)
}

/** "4 litres of polish" on a list that has "polish": nobody wants both. "Make it 12 eggs" leaves no 6 of them either. */
function dropUncounted(note: Note, added: string, message: string): void {
  const things = added.split('\n').flatMap((line) => (isLine(line) ? thingIn(line) : []))
  const isPutRight = says(message, 'mend', 'make', 'turn') && things.length === 1
  const isReplaced = (old: string) =>
    !things.includes(old) &&
    things.some((thing) => isSomeOf(thing, old) || (isPutRight && isSomeOf(thing, uncounted(old) || old)))
  note.text = note.text
    .split('\n')
    .filter((line) => !isLine(line) || !isReplaced(thingIn(line)))
    .join('\n')
}

/** "6 eggs", "500g flour" and "un kilo de tomates", where "eggs", "flour" and "tomates" say nothing of how many */
function isSomeOf(thing: string, title: string): boolean {
  const [some, all] = [uncounted(thing), title].map((text) => folded(text.trim()).split(/\s+/))
  // "Two bags of compost" are more than "a bag of compost".
  return (
    uncounted(thing) !== '' && some!.length === all!.length && some!.every((word, at) => isInflected(word, all![at]!))
  )
}

/** Empty where nothing is counted. */
function uncounted(thing: string): string {
  const [dozens] = dozen.exec(thing) ?? []
  if (dozens) return thing.slice(dozens.length).trim()
  const [amount] = amountsIn(thing)
  const [word = ''] = thing.split(' ')
  const end = amount?.start === 0 ? amount.end : numberWords.has(word.toLowerCase()) ? word.length : 0
  if (end === 0) return ''
  return thing
    .slice(end)
    .trim()
    .replace(/^(?:(?:x|g|of|de|di|von)\s+)*(?:d['’])?/i, '')
}

/** "Une douzaine d'œufs", "a dozen eggs" */
const dozen =
  /^(?:\p{L}+\s)?(?:(?:dozen|dutzend)(?!\p{L})|(?:docenas?|douzaines?|dozzin[ae]|dúzias?) (?:de |di )?(?:d['’])?)/iu

const adds =
  /(?<!\p{L})(?:add|append|put|füge?|ergänze?|hinzufügen|dazu|añade|agrega|ajoute|aggiungi)(?!\p{L})|添加|加上|加入|补充/iu

const asLines = (line: string) => thingsIn(line.replace(/^\s*[-*•]\s+/, '')).map(lineFor)

/**
 * A text that leaves out things of a list is added to them, unless the user wants those gone: whoever wrote it may have
 * meant the addition alone. With "change" in the message, a text that holds some of them is the whole.
 */
function bringsMore(list: Note, text: string, message: string): boolean {
  const things = thingsOn(list).map((thing) => thing.trim().toLowerCase())
  const missing = things.filter((thing) => !text.toLowerCase().includes(thing))
  const isChanged = missing.length < things.length && says(message, 'repair', 'mend')
  return text !== '' && missing.length > 0 && !isChanged && !says(message, 'wipe', 'take')
}

type Act = (note: Note, wish: Wish, asked: Asked) => Promise<Dispatch>

const actions: Record<Exclude<NonNullable<Wish['action']>, 'create' | 'list'>, Act> = {
  async read(note, { text: absent }, asked) {
    const { chat, said, understanding } = asked
    if (isSecretNote(note)) return (await import('#understand/branches/secrets')).showSecret(asked, note)
    const words = memorySays(said)
    const text = note.text || words('empty')
    // "The car is on level 3" has no other name, and isn't told twice.
    const name = note.text.startsWith(note.title) && !isList(note) ? '' : inQuotes(titleOf(note), words.tongue)
    const head =
      understanding.isWholeNote && absent ? `${words('absent', { what: absent, title: titleOf(note) })}\n` : name
    return say(chat, [head, text, note.summary].filter(Boolean).join('\n'))
  },
  async update(note, { text: given }, asked) {
    const { chat, said, text: message, understanding } = asked
    const words = memorySays(said)
    const title = titleOf(note)
    const line = understanding.lineToWrite && (await lineNow(asked, understanding.lineToWrite))
    const text = line ? note.text.replace(understanding.lineToWrite!.there, () => line) : given
    if (text === undefined) return askFor(asked, words('newText', { title }), 'note105.text')
    if (!understanding.isWholeNote && isList(note) && bringsMore(note, text, message))
      return noteDown(asked, note.title, text.split('\n').flatMap(asLines).join('\n'))
    // "Add butter to it" brings the butter alone, and the rest of the note has to stay.
    const isAdded = adds.test(message) && !text.includes(note.text.trim().split('\n')[0]!)
    const isMore =
      !understanding.isWholeNote && text !== '' && (isAdded || (!isList(note) && joinsNote(note.text, text, message)))
    if (isMore && note.text.length + text.length + 2 > longestNote)
      return say(chat, words.retell('notNoted', noteRefusals['note-full']))
    if (text.length > longestNote) return say(chat, words.retell('notNoted', noteRefusals['too-long']))
    if (isSecretNote(note) && !isMore && text.trim() && !says(message, 'wipe')) {
      const next = (await import('#memory/notes/secret-notes')).saidBeside(note, text.trim(), message)
      return done(asked, note, 'changed', words('changed', { title: next.title }), () =>
        Object.assign(note, { ...next, at: Date.now() }),
      )
    }
    // "Worktop: 2140 x 620" is called by what it says, so it is told by what it says now.
    const isNamedByText = !isMore && note.title === nameByText(note.text) && text.trim() !== ''
    const name = isNamedByText ? nameByText(text) : title
    return done(asked, note, 'changed', words('changed', { title: name }), () => {
      if (isMore) return appendNoteText105(note, text, Date.now())
      Object.assign(note, { text, at: Date.now(), ...(isNamedByText && { title: name }) })
    })
  },
  async rename(note, { text = '' }, asked) {
    const { chat, said } = asked
    const words = memorySays(said)
    const [before, now] = [titleOf(note), cut(text.trim(), longestName)]
    if (!now) return askFor(asked, words('newName', { title: before }), 'note105.text')
    const isTaken = liveNotes(state.notes74).some(
      (one) => one !== note && one.title.trim().toLowerCase() === now.toLowerCase(),
    )
    if (isTaken) return say(chat, words('nameTaken', { name: now, title: before }))
    return done(asked, note, 'renamed', words('renamed', { before, now }), () =>
      Object.assign(note, { title: now, at: Date.now() }),
    )
  },
  move(note, { where }, asked) {
    if (!where) return askWhere(asked, titleOf(note))
    return done(asked, note, 'moved', memorySays(asked.said)('moved', { title: titleOf(note), where }), () =>
      Object.assign(note, { structure: cut(where, 120), at: Date.now() }),
    )
  },
  copy(note, { where }, asked) {
    if (!where) return askWhere(asked, titleOf(note))
    return done(asked, note, 'copied', memorySays(asked.said)('copied', { title: titleOf(note), where }), () =>
      copyNote(state.notes74, note, where, Date.now()),
    )
  },
  async trash(note, _, asked) {
    const { chat, said } = asked
    const words = memorySays(said)
    const title = titleOf(note)
    if (!(await isSure(chat, 'note-trash105', words('throwAway', { title }), words('yesThrow'), words('keepIt'))))
      return say(chat, words('kept'))
    return keep(asked, notes, words('deleted', { kind: 'note', title }), words('thrown'), () =>
      Object.assign(note, { trashed: true }),
    )
  },
}

function askWhere(asked: Asked, title: string): Promise<Dispatch> {
  return askFor(asked, memorySays(asked.said)('newPlace', { title }), 'note105.where')
}

const done = (asked: Asked, note: Note, how: string, line: string, work: () => unknown): Promise<Dispatch> =>
  keep(asked, notes, memorySays(asked.said)('noteChanged', { how, title: titleOf(note) }), line, work)
