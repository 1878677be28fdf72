import { figuresSaid, mendsOnly } from '#chats/writing/mended-secret'
import type { Chat, Note } from '#core/records'
import { state } from '#core/state'
import { holdsSecret } from '#memory/facts/compare-facts'
import { isSecretNote, liveNotes, longestTitle } from '#memory/notes/notes'
import { tellingWords } from '#memory/records-for-question'
import { contentWords104, wordsShared } from '#rules/language/titles'
import { holdsWords, searchForm, searchWords, wordsOf103 } from '#rules/language/words'
import { passwords, pins, tells } from '#rules/safety/secret-names'
import { has, is as isWord } from '#rules/safety/secret-shapes'
import { struck } from '#rules/safety/struck'
import { namesSecret, onlyTells } from '#rules/safety/told-secrets'
import { begunLarge, cut } from '#rules/text'
import { isQuestion, withoutSigh } from '#wishes/answers'
import { isPrivate } from '#wishes/private'
import { is, isFiller, isWordOf, type Mark, type Piece, said, says } from '#wishes/said'
import type { Order } from '#wishes/wish'

/** What people want of the notes that hold their passwords and codes, read without a model. */

/** "Remember that my locker code is ••••••", "what's my locker code?", "forget the locker code" */
export function secretOrder(text: string, chat?: Chat): Order | null {
  const last = mendsOnly(text) || asksAgain(text) ? lastKept(chat) : undefined
  if (last) return asksAgain(text) ? ofNote('read', last) : mended(last, text)
  if (!text.includes(struck)) {
    const [note, ...others] = notesMeant(text)
    if (!note) return null
    // "I've forgotten the locker code" throws nothing away.
    const first = said(text).pieces.find((piece) => !is(piece, 'please', 'end'))
    if (is(first, 'take', 'drop')) return others.length === 0 && namesSecret(text) ? ofNote('trash', note) : null
    return isAsked(text) ? ofNote('read', note) : null
  }
  const known = isShort(text) && noteChanged(text)
  if (known && !isQuestion(text))
    return { intent: 'note_action', note105: { action: 'create', note: known.title, text } }
  const other = isShort(text) && !isQuestion(text) && codeAmongOthers(text)
  if (other) return other
  // "Code du portail ••••••, note le"
  const isOrdered = says(text, 'know', 'keep', 'store') || withoutOrderBehind(text) !== text
  const isWanted = onlyTells(text) || (isShort(text) && isOrdered && !says(text, 'site'))
  if (!isWanted || isQuestion(text) || isPrivate(text)) return null
  return { intent: 'note_action', note105: { action: 'create', text } }
}

/** "How do I change my wifi password?" asks for something else. */
const isAsked = (text: string): boolean =>
  !says(text, 'take', 'mend', 'repair') && (isQuestion(text) || says(text, 'show', 'tell'))

/** Of what the user wants a code: "gate", of "What was the gate code?" Nothing of "What's her code again?", and null where none is asked for. */
export const codeAskedOf = (text: string): readonly string[] | null =>
  !text.includes(struck) && isShort(text) && namesSecret(text) && isAsked(text) ? thingsIn(text) : null

/** "Save this:" and "The gate code:", beside a text that was pasted, are about the code in it. */
export const keepsBeside = (typed: string): boolean =>
  namesSecret(typed) ||
  (says(typed, 'know', 'keep', 'store') &&
    said(typed).pieces.every((piece) =>
      is(piece, 'know', 'keep', 'store', 'notes', 'it', 'these', 'little', 'please', 'end'),
    ))

/** The one that was kept right before, or put right. */
function lastKept(chat?: Chat): Note | undefined {
  const { note: name, text = '' } = chat?.conv20?.lastUnderstanding20?.note105 ?? {}
  const title = name || titleOfSecret(text)
  return liveNotes(state.notes74).find(({ id, isSecret, title: own }) => isSecret && [id, own].includes(title))
}

/** "What was it again?" */
const asksAgain = (text: string): boolean =>
  isQuestion(text) &&
  says(text, 'again') &&
  said(text).pieces.every((piece) => is(piece, 'asks', 'again', 'it', 'been', 'little', 'please', 'end'))

/** "Sorry, 4417", and "45, not 44", which is only a part of it */
function mended(note: Note, text: string): Order | null {
  if (text.includes(struck)) return { intent: 'note_action', note105: { action: 'create', note: note.title, text } }
  const [code = '', ...others] = figuresIn(note.text)
  const [now = '', ...more] = figuresSaid(text).filter((figure) => !code.includes(figure))
  const isOther = Math.abs(withPart(code, now, text).length - code.length) > 1
  if (!now || isOther || others.length + more.length > 0) return null
  return { intent: 'note_action', note105: { action: 'update', note: note.id, text: now }, isWholeNote: true }
}

/** Of "heron-44" the number alone, where a number as long takes its place, or the old one is named. */
function withPart(code: string, now: string, message: string): string {
  const old = figuresSaid(message).find((figure) => figure !== now && figure !== code && code.includes(figure))
  const [number = '', ...others] = code.match(/\d+/g) ?? []
  const isPart = number !== code && others.length === 0 && /^\d+$/.test(now) && number.length === now.length
  return old ? code.replace(old, () => now) : isPart ? code.replace(number, () => now) : now
}

const ofNote = (action: 'read' | 'trash', { id }: Note): Order => ({
  intent: 'note_action',
  note105: { action, note: id },
})

/**
 * "The locker code is •••••• now", where there is a note for it. The code of the garage door is another one than that of the
 * door, and the password of a phone another than its PIN: taken for one, the first would be lost.
 */
function noteChanged(text: string): Note | undefined {
  const things = thingsIn(text)
  if (things.length === 0) return onlyOneCalled(text)
  const isOfKind = ({ isSecret, title }: Note) =>
    isSecret && kinds.every((kind) => has(kind, title) === has(kind, text))
  const known = liveNotes(state.notes74).filter(isOfKind)
  const same = known.find(({ title }) => isOnly(title, things))
  if (same || !says(text, 'when', 'newly', 'mend', 'changed')) return same
  const [only, ...others] = known.filter(({ title }) => things.every((thing) => thingsIn(title).includes(thing)))
  return others.length === 0 ? only : undefined
}
const kinds = [passwords, pins]

/** "Sorry, flat 2 is ••••••", of a note that has the codes of all flats: only what stands behind that one makes room. */
function codeAmongOthers(text: string): Order | null {
  if (!says(text, 'changed', 'newly', 'mend')) return null
  const things = said(text)
    .pieces.filter((piece) => !is(piece, ...besideThings) && !piece.text.includes(struck))
    .flatMap((piece) => tokensIn(piece.text))
  const places = liveNotes(state.notes74).flatMap((note) =>
    note.text.split(/(?<=[,;\n])/).flatMap((part) => {
      const own = tokensIn(part)
      const codes = own.filter((token) => /\d/.test(token) && token.length >= shortestCode && !things.includes(token))
      const isMeant = !note.isSecret && things.every((thing) => own.includes(thing)) && codes.length === 1
      return isMeant ? [{ note, part, code: new RegExp(codes[0]!, 'i') }] : []
    }),
  )
  const [place, ...others] = things.length > 0 ? places : []
  if (!place || others.length > 0) return null
  const { note, part, code } = place
  const now = note.text.replace(part, () => part.replace(code, () => struck))
  return { intent: 'note_action', note105: { action: 'update', note: note.id, text: now }, isWholeNote: true }
}
const tokensIn = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []

/** "The door code has changed", of somebody who has one: it says of nothing else what it opens. */
function onlyOneCalled(text: string): Note | undefined {
  if (!says(text, 'changed', 'newly', 'mend')) return undefined
  const names = wordsOf103(text).filter(namesSecret)
  const isCalledSo = ({ title }: Note) => names.some((name) => wordsOf103(title).includes(name))
  const [only, ...others] = liveNotes(state.notes74).filter((note) => note.isSecret && isCalledSo(note))
  return others.length === 0 ? only : undefined
}

const isOnly = (title: string, things: readonly string[]): boolean => {
  const own = thingsIn(title)
  return own.length === things.length && own.every((thing) => things.includes(thing))
}

/** What is opened: "locker" and "gym" of "my locker code at the gym is •••••• now", "spind" of "Spindcode" */
const thingsIn = (text: string): string[] =>
  said(text)
    .pieces.filter((piece) => !is(piece, ...besideThings) && !piece.text.includes(struck))
    .flatMap(({ text }) => wordsOf103(text))
    .map((word) => word.replace(/(?<=\p{L}{3})(?:code|pin|passwort|kennwort)$/u, ''))
    .filter((word) => !(isFiller(word) || namesSecret(word) || isWord(tells, word) || isWord(ofChange, word)))
/** "Password" alone says of nothing what it opens, and "gate code" does. */
export const namesOpened = (title: string): boolean => thingsIn(title.replace(passwords, ' ')).length > 0
const besideThings: readonly Mark[] = [
  ...([
    'little',
    'asks',
    'please',
    'end',
    'when',
    'show',
    'words',
    'again',
    'newly',
    'move',
    'mend',
    'changed',
  ] as const),
  ...(['know', 'keep', 'store', 'take', 'drop', 'remind', 'it', 'no'] as const),
]
const ofChange =
  /^(?:weißt|qual|changed|new|geändert|neue[nrs]?|cambiado|nuev[oa]|changé|nouveau|nouvelle|cambiato|nuov[oa]|mudou|nov[oa]|新)$/i

/** Whoever says more wants more, and a model finds out what. */
const isShort = (text: string) => text.length <= 200 && !/[.!?。！？\n]\s*\S/.test(text.replaceAll(struck, ''))

/** "Locker code at the gym", for "Please remember that my locker code at the gym is ••••••" */
export function titleOfSecret(told: string): string {
  const text = withoutHeading(withoutOrderBehind(withoutSigh(told)))
  const { pieces } = said(text)
  const isAround = (at: number) =>
    is(pieces[at], 'know', 'keep', 'store', 'please', 'end', 'little', 'it') || pieces[at]?.text.includes(struck)
  let [first, last] = [0, pieces.length - 1]
  // "Oh and the wifi at the office is ••••••", "nee, der Keller ist ••••••"
  // In Japanese, whoever orders something does it at the end, and “会” begins “会社”.
  const isJapanese = /\p{Script=Hiragana}/u.test(text)
  while (!isJapanese && first < last && (isAround(first) || is(pieces[first], 'and', 'no'))) first += 1
  // "…, leave it there if she's out" ends with its own words.
  const isPolite = (at: number) => is(pieces[at], 'know', 'keep', 'store', 'please', 'end')
  let end = last
  while (end > first && isAround(end)) end -= 1
  while (last > first && isPolite(last)) last -= 1
  if (pieces.slice(end + 1).some((piece) => piece.text.includes(struck))) last = end
  let name = ''
  let from = pieces[first]?.start
  // "The wifi password is ••••••, the network is called Larch" names it on both sides.
  for (let at = first; at < last; at += 1) {
    if (!pieces[at]!.text.includes(struck)) continue
    let left = at
    while (left > first && isAround(left - 1)) left -= 1
    name += text.trim().slice(from, pieces[left]!.start).trimEnd()
    from = pieces[at]!.end
  }
  name += text.trim().slice(from, pieces[last]?.end)
  const title = name
    .replaceAll(struck, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(tellsBehind, '')
    .replace(koreanBehind, '')
    .replace(japaneseBehind, '')
  return begunLarge(cut(title, longestTitle))
}

/** "Der Code vom Kastl is" */
const tellsBehind = new RegExp(`\\s+(?:${tells.source})$`, 'iu')
/** "가게 와이파이 비번은 야 저장해줘" */
const koreanBehind =
  /(?<=\p{Script=Hangul})[은는]?(?:\s+(?:이?야|이에요|예요|입니다))?(?:\s+(?:저장|기억|메모|기록)해\s?(?:줘|주세요|둬))?$/u
/** “玄関の暗証番号はです。覚えておいて” */
const japaneseBehind =
  /(?<=[番号ド])\s?[はを]?(?:です|だよ?)?[。、]?\s*(?:(?:覚えて|メモして|保存して|記録して)(?:おいて)?(?:ください|ね)?)?[。！]?$/u

/**
 * "Tom has the spare key now": no model has read the note, so what it writes takes the place of what speaks of that alone, in the title or in
 * a line. The code stays, and where nothing speaks of it, it's added.
 */
export function saidBeside({ title, text }: Note, now: string, message: string): Pick<Note, 'title' | 'text'> {
  const [code, ...others] = figuresIn(text)
  const isOnly = code !== undefined && others.length === 0
  // "It's 4417 actually"
  if (isOnly && /^\S*\d\S*$/.test(now)) return { title, text: text.replace(code, () => withPart(code, now, message)) }
  // "Bike shed code is 4417", where the line itself says what the code is of
  const [given = '', ...rest] = figuresIn(now).filter((figure) => !text.includes(figure))
  const beside = contentWords104(lineWith(text, code).replace(code ?? '', ''))
  const own = [...contentWords104(now.replace(given, ''))].filter((word) => word !== code)
  const isSame = own.length > 0 && own.every((word) => beside.has(word))
  if (isOnly && isSame && given.length >= shortestCode && rest.length === 0 && message.includes(given))
    return { title: title.replace(code, () => given), text: text.replace(code, () => given) }
  const [parts, lines] = [title.split(/(?<=[,;])\s+/), text.split('\n')]
  // “Mondays, 45 euros, code 7731”, of the gym, is one line, and the code would go with the euros.
  const isOpen = (line: string) => !holdsSecret(line) && (line === code || !holdsSecret(`${title}\n${line}`))
  const open = [...parts.filter((part) => !holdsSecret(part)), ...lines.filter(isOpen)]
  const most = Math.max(0, ...open.map((part) => wordsShared(part, now)))
  const old = open.find((part) => most > 0 && wordsShared(part, now) === most)
  // "Door code 8834", of the "Door code", and not "Tom lives at 18", of "Door code, Tom lives at 16"
  const [next = '', ...more] = figuresIn(now).filter((figure) => !title.includes(figure))
  const isNamed = old !== undefined && !/\d/.test(old) && (parts.length === 1 || namesSecret(old))
  const isNext = next.length >= shortestCode && more.length === 0 && message.includes(next)
  if (isOnly && isNamed && isNext && contentWords104(now.replace(next, '')).size < most + 2)
    return { title, text: text.replace(code, () => next) }
  // Models are told the title, and by it the code is found.
  const isForText = holdsSecret(now) || (parts.length === 1 && namesSecret(title) && !namesSecret(now))
  if (!old || (parts.includes(old) && isForText)) return { title, text: `${text}\n${now}` }
  if (!parts.includes(old)) return { title, text: lines.map((line) => (line === old ? now : line)).join('\n') }
  // "I took the towel, take that out"
  const isTakenOut = (part: string) =>
    says(message, 'take') && wordsShared(part, message) > 0 && wordsShared(part, now) === 0
  const left = parts.filter((part) => !isTakenOut(part))
  // The whole title may have been written anew.
  const isWhole = left.every((part) => wordsShared(part, now) > 0)
  const whole = isWhole
    ? now
    : left.map((part) => (part === old ? now + (/[,;]$/.exec(part)?.[0] ?? '') : part)).join(' ')
  return { title: begunLarge(cut(whole.replace(/[,;]$/, ''), longestTitle)), text }
}

const lineWith = (text: string, code = ''): string => text.split('\n').find((line) => line.includes(code)) ?? ''
const figuresIn = (text: string): string[] => text.match(/\S*\d\S*/g) ?? []
const shortestCode = 3

/** "New note: the gate code is ••••••", while "Notes app: the password is ••••••" says what that opens. */
function withoutHeading(text: string): string {
  const [, heading = '', rest = ''] = /^([^:：\n]{1,40})[:：]\s*(\S[\s\S]*)$/.exec(text) ?? []
  // "Notiz speichern" orders it, and in a "Notes store" they lie.
  const isPlace = (piece: Piece, before?: Piece) =>
    is(piece, 'store') && isWordOf(before?.text ?? '', 'notes') && /[a-mo-z]$/i.test(piece.text)
  const isLabel = (piece: Piece, at: number, pieces: readonly Piece[]) =>
    isWordOf(piece.text, 'notes') ||
    isWord(ofChange, piece.text) ||
    (is(piece, ...besideThings, 'put', 'make', 'write', 'urges') && !isPlace(piece, pieces[at - 1]))
  return says(heading, 'notes') && said(heading).pieces.every(isLabel) ? rest : text
}

/** "…, note that down for me" says nothing of what the code opens, while "…, the network is called Larch" does. */
function withoutOrderBehind(text: string): string {
  const [, before = '', behind = ''] = /^(.*\S)\s*[,;.!–—]\s+([^,;]+)$/su.exec(text) ?? []
  const isOrder = says(behind, 'keep', 'store', 'count', 'put', 'compose', 'remind') && !behind.includes(struck)
  return isOrder && before ? withoutOrderBehind(before) : text
}

/** "What was the wifi again?", of the only one that is called "Wifi at the cabin": whoever asks again says less. */
function notesBeginning(notes: readonly Note[], [thing, ...others]: readonly string[]): Note[] {
  const found = notes.filter(({ title }) => thing !== undefined && thingsIn(title)[0] === thing)
  return others.length === 0 && found.length === 1 ? found : []
}

/** Those that have every telling word of what is asked, the latest first. A "wifi code" may be kept as a password. */
function notesMeant(text: string): Note[] {
  if (!isShort(text)) return []
  // "What's the wifi at the cabin?" asks for no code in so many words, and its note is called just that.
  if (!namesSecret(text)) {
    const isCalled = ({ title }: Note) => !namesSecret(title) && isOnly(title, thingsIn(text))
    const notes = says(text, 'asks') ? liveNotes(state.notes74).filter(isSecretNote) : []
    const called = notes.filter(isCalled)
    return called.length > 0 || !says(text, 'again') ? called : notesBeginning(notes, thingsIn(text))
  }
  const isUnspaced = /\p{Script=Han}/u.test(text)
  const things = isUnspaced ? tellingWords(text).filter((word) => !namesSecret(word)) : thingsIn(text)
  const asked = things.length > 0 ? things : tellingWords(text)
  // Two signs at a time also lie across words that say nothing.
  const needed = isUnspaced ? asked.length / 2 : asked.length
  const found = liveNotes(state.notes74).filter((note) => {
    const form = searchForm(`${note.title}\n${note.text}`)
    // "Whats mrs okafors gate code"
    const there = asked.filter((word) =>
      [word, word.replace(/s$/, '')].some((one) => holdsWords(form, searchWords(one))),
    )
    return there.length > 0 && there.length >= needed && isSecretNote(note)
  })
  // "The door code" is that of the door, though there is one for the garage door too.
  const exact = found.filter(({ title }) => things.length > 0 && isOnly(title, things))
  return exact.length > 0 ? exact : found
}
