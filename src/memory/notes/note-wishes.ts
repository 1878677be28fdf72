import { isAnswer, latestAnswer } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { paperIn } from '#documents/ordered-document'
import { isLine } from '#memory/lists/lines-of-list'
import { isNameOfList } from '#memory/lists/which-list'
import { logOrder } from '#memory/log/log-words'
import { besideLastNote } from '#memory/notes/beside-last-note'
import { courseNamed } from '#memory/notes/study'
import { type Hit, noteToGrow, recordsCalled } from '#memory/record-kinds'
import { asksForLanguage } from '#rules/language/languages'
import { contentWords104, wordsShared } from '#rules/language/titles'
import { escapePattern } from '#rules/phrases'
import { amountsIn } from '#rules/records/amounts'
import { LIFE98_METRICS } from '#rules/records/measures'
import { sitesIn } from '#rules/safety/reach'
import { begunLarge } from '#rules/text'
import { namesMonth } from '#rules/time/periods'
import { isQuestion } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import { isOneOf, saying, sayingOf } from '#wishes/patterns'
import { endsInThis, keepsOnlyThis, meansSomebody, meansTold, ofSomebody, pointsBack } from '#wishes/pointing'
import { mayNote } from '#wishes/private'
import { folded, is, isThe, said, says } from '#wishes/said'
import { isBareLabel } from '#wishes/told'
import type { Found, Wish } from '#wishes/wish'

export const note: Wish = {
  name: 'note',
  told: { what: 'text' },
  more: { course: 'saved course that it is for' },
  isCommon: true,
  quotes: () => ['what'],
  // "Save that": what it says was told before.
  namesItself: keepsOnlyThis,
  offer: 'Save as a note',
  isCalledBySubject: true,
  signs: ['keep', 'notes'],
  isPossible: (_, message) => mayNote(message),
  sure: ['keep what', 'put onto name : what'],
  heads: [
    '= keep notes newly these it',
    '= notes store put make newly some turn these it',
    // "Remember this as a note: …"
    '= notes know within newly some these it',
  ],
  isSure: (found, clause, chat) =>
    !takesOneBack(found.what) &&
    !meansSomebody(forWhom.exec(clause)?.[1] ?? '') &&
    (found.head ? !mayBeMore(found) && !isOfList(found) : isPlainNote(found, clause, chat)),
  order({ what = '', keep, name, head, title, ...given }, clause, chat) {
    if (head && !courseSaid(clause) && !noteToGrow(clause, chat))
      return {
        intent: 'note_action',
        note105: { action: 'create', text: begunLarge(what), ...(title && { note: title }) },
      }
    const course = given.course ?? (name ? courseOf(name)?.name : courseSaid(clause))
    const { text, note } = noteIn(course && !name ? behindCourse(what) : what, keep && !course ? clause : '')
    const grown = course ? undefined : noteToGrow(clause, chat)
    if (grown) return grown.kind.order(grown.id, 'add', text)
    const beside = course || note ? null : besideLastNote(text, clause, chat)
    if (beside) return beside
    const [joined, added = ''] = (!course && !note && noteHeading(text)) || []
    if (joined) return joined.kind.order(joined.id, 'add', added)
    return {
      intent: 'note_action',
      note105: { action: 'create', text, ...(note && { note }), ...(course && { course }) },
    }
  },
}

/**
 * "Congress notes: load first, stretch later", of which there is a note already: two of that name, and each would tell half. So it is with "Dad's present:
 * Katrin 10" beside "Dad's present: Jens 20", and not with two that begin with "Recipe:".
 */
function noteHeading(text: string): [Hit, string] | null {
  const [, name = '', rest = ''] = /^([^:：\n]{3,60})[:：]\s+(\S.*)$/su.exec(text) ?? []
  const [hit, ...others] = name ? recordsCalled(name, 'add') : []
  const there = hit?.kind.name === 'note' ? hit.kind.textOf(hit.id) : ''
  const [, head = ''] = contentWords104(name).size > 1 ? (/^([^:：\n]{3,60})[:：]\s/u.exec(there) ?? []) : []
  const isSo = there !== '' && [hit!.title, head].some((one) => folded(one) === folded(name)) && !isLine(there)
  return isSo && others.length === 0 ? [hit!, rest] : null
}

/** "Note that …" is said to whoever answers as often. */
const isPlainNote = ({ what = '', name, keep = '' }: Found, clause: string, chat?: Chat): boolean =>
  !pointsBack(what) &&
  !leavesOutWhat(what) &&
  !isBesideThis(keep, what) &&
  // "Schreib das auf Englisch" wants no note.
  !asksForLanguage(clause) &&
  !(isApartFromThis(keep, clause) && chat?.messages.some(isAnswer)) &&
  !says(what, 'accounts') &&
  // "Save this answer as PDF", "Save this, no PDF"
  paperIn(clause) === null &&
  !(says(what, 'not', 'no') && says(what, 'office')) &&
  !isForList(what) &&
  (!beginsWithPurpose.test(what) || isForPurpose(what, clause)) &&
  !isOntoList(keep, what, clause) &&
  !isToldOf(what, chat) &&
  !isNamedAfterSomebody(what) &&
  !isOfShortAnswer(what, clause, chat) &&
  !isOfNewList(what) &&
  !isOfOtherKind(keep, what, clause) &&
  !isWrittenElsewhere(keep, what) &&
  !isIdea(clause) &&
  !asExpense.test(clause) &&
  !isNoText(what) &&
  !/^note(?: that| of| que)?$/i.test(keep + (/[:：]/.test(clause) ? ':' : '')) &&
  (name
    ? courseOf(name) !== undefined || noteToGrow(clause) !== undefined
    : tellsPrice(what) || (logOrder(clause) === null && !tellsMoney(clause)))

/** "Annota che da gennaio sono 13", "write down another 4 ml": of what, was said before. */
const leavesOutWhat = (what: string): boolean =>
  /\d/.test(what) &&
  said(what).pieces.every(
    (piece) =>
      is(piece, 'time', 'when', 'amount', 'other', 'again', 'little', 'tells', 'price', 'end') ||
      piece.text.length < 3 ||
      namesMonth(piece.text),
  )

/** "Note: tea, sugar, nappies, and petrol no, I've filled up": a model knows that these are for the shop, and which of them. */
function takesOneBack(what: string = ''): boolean {
  const parts = what.split(/[,;]\s+/)
  const [thing, refused] = said(parts.at(-1)!).pieces.filter((piece) => !is(piece, 'and'))
  // "…, he has no lights" tells something.
  const isTaken = thing?.marks.size === 0 && is(refused, 'not', 'no')
  return isTaken && parts.length > 2 && parts.slice(0, -1).every((part) => part.split(/\s+/).length <= mostInThing)
}
const mostInThing = 5

/** An "Einkaufszettel", and "Zettel: Brot, Butter": a slip of paper has a row of things as often as a note. */
const isOfList = ({ head = '', what = '' }: Found): boolean =>
  says(head, 'shopping') || (says(head, 'list') && /[,;\n]/.test(what))

/** "Note: lunch 8 euros" may be for the log, and "Note: 5 people are coming, what shall I cook?" asks. "Save a note: …" leaves nothing open. */
const mayBeMore = ({ head = '', what = '' }: Found): boolean =>
  pointsBack(what) ||
  (isBareLabel(`${head}:`) && (isQuestion(clausesOf(what).at(-1) ?? '') || (!tellsPrice(what) && countsKnown(what))))

/**
 * "Save this recipe": its words alone would keep "recipe". "Save this recipe as Grandma's soup" says how it is called besides, and
 * "Save this for the weekend" what it is for.
 */
function noteIn(what: string, order: string): { text: string; note?: string } {
  if (meansTold(what)) return { text: what }
  if (keepsOnlyThis(order)) return { text: 'this' }
  const [, called = '', name = ''] = namedBehind.exec(what) ?? []
  if (called && keepsOnlyThis(order, called))
    return { text: 'this', note: begunLarge(name.replace(/["“”„«».!]/g, '').trim()) }
  if (isForPurpose(what, order)) return { text: 'this' }
  // "Notier dir, dass der Maler kommt" has its verb where only "dass" allows it.
  return { text: begunLarge(what.replace(/^(?:that|que|:)\s/i, '').trim()) }
}

/** "Save this one, for the party", of “14 eggs”: for how many that was stands in the question, and a model puts both in. */
function isOfShortAnswer(what: string, order: string, chat?: Chat): boolean {
  const { content = '' } = (chat && latestAnswer(chat)) || {}
  return content !== '' && !content.trim().includes('\n') && isForPurpose(what, order)
}

const isForPurpose = (what: string, order: string): boolean => {
  const [purpose = ''] = purposeBehind.exec(what) ?? []
  return purpose !== '' && keepsOnlyThis(order, purpose)
}

/**
 * "Schreib auf tierheim.example eine Nachricht" is to be written there, and "Apúntame a la excursión" or "Note-moi pour la sortie sur
 * club.example" puts somebody down for it.
 */
function isWrittenElsewhere(keep: string, what: string): boolean {
  if (/ auf$/i.test(keep)) return sitesIn(what.split(' ', 1)[0]!).length > 0
  const isForPerson = /(?:me|moi)$/i.test(keep) && /^(?:al?|à|aux?) /i.test(what)
  return isForPerson || (/^(?:al?|à|aux?|en|para|pour) /i.test(what) && sitesIn(what).length > 0)
}

/**
 * "Apunta pilas en la lista de la farmacia, papá usa las 312" names a list, whatever else it tells, and "en lo del botiquín" one that is
 * there.
 */
const isForList = (what: string) => {
  const { pieces } = said(what)
  return pieces.some((piece, at) => {
    const next = pieces.slice(at + 1).find((one) => !is(one, 'article', 'own') || is(one, 'list'))
    return is(piece, 'onto') && (is(next, 'list') || isNameOfList(what.slice(piece.end)))
  })
}

/** "Schreib auf die Einkaufsliste: Reis", "schreib auf die Liste, dass Tom den Wein holt": its “auf” belongs to the list. */
const isOntoList = (keep: string, what: string, clause: string) => {
  const { pieces } = said(what)
  const list = pieces.findIndex((piece) => is(piece, 'list'))
  // "Schreib auf: die Liste liegt bei Mama"
  const isApart = /(?<!\p{L})auf\s*[:：]/iu.test(clause)
  return / auf$/i.test(keep) && !isApart && list >= 0 && pieces.slice(0, list).every((one) => is(one, 'article', 'own'))
}

/**
 * "Notier dir seine Nummer", "Write down the booking code": which one that is was said before, and only who has read it can write it down.
 */
const isToldOf = (what: string, chat?: Chat) => {
  const words = said(what).pieces.filter((piece) => !is(piece, 'please', 'end'))
  // "Apunta el 7.1", of a report that was just read: the number alone tells nothing.
  const isFigure = isThe(words[0]) && /^\p{L}+\s\d[\d.,]*\s?%?[.!\s]*$/u.test(what)
  const isOpen =
    isFigure ||
    ((ofSomebody(what) || isThe(words[0]) || ofNamed.test(what)) && !/[\d:：]/.test(what) && !meansTold(what))
  const isHeard = chat?.messages.some(isAnswer) ?? false
  if (isThe(words[0]) && isPartOfAnswer(what, words.length, chat)) return true
  // "Note how much he gets": what answers that is meant.
  const [first = '', ...others] = what.split(/\s+/)
  if (others.length > 0 && (says(first, 'asks') || thatWhich.test(what)) && !/[\d:：?？]/.test(what)) return isHeard
  return (
    isOpen &&
    (words.length <= mostInName || withMoreOfIt.test(what)) &&
    // "El" is told of somebody as well, and “loro” is both “they” and “their”.
    // Behind an article, “conto” is a bill.
    !words.some(
      (piece, at) =>
        is(piece, 'tells', 'time') && !(at === 0 ? isThe(piece) : isThe(words[at - 1])) && piece.text !== 'loro',
    ) &&
    isHeard
  )
}
const mostInName = 3
/** "Apunta el precio para niños", "the dose for children under 6", right after an answer with that: it says nothing new, and is no sentence of its own. */
const isPartOfAnswer = (what: string, length: number, chat?: Chat): boolean => {
  const { content = '' } = (chat && latestAnswer(chat)) || {}
  const isNew = (what.match(/\d+/g) ?? []).some((figure) => !content.includes(figure))
  return (
    length > mostInName && length <= mostInPart && !isNew && !/[:：,;]/.test(what) && wordsShared(what, content) > 0
  )
}
const mostInPart = 9
/** "Lo que tengo que llevar" */
const thatWhich = /^(?:lo que|ce qu[e'’]|quello che|o que)(?!\p{Ll}{2})/iu
/** "Den Preis mit Buch", and not "die Liste liegt bei Mama" */
const withMoreOfIt =
  /^\p{L}+ \p{L}+ (?:of|for|with|without|mit|ohne|von|für|de|du|des|avec|sans|con|sin|di|del|della|per|senza|com|sem|da|do) (?:\p{L}+ )?\p{L}+[.!\s]*$/iu
/** "Ann's invitation", "Pauls Dosis" */
const ofNamed = /^\p{Lu}\p{L}+(?:['’]s \p{L}+|s \p{Lu}\p{L}+)[.!\s]*$/u

/** "Schreib das auf eine Liste namens Schwimmbad" names a list, and what is to stand on it was said before. */
const isOfNewList = (what: string) => {
  const { pieces } = said(what)
  const at = pieces.findIndex((piece) => is(piece, 'list'))
  return at > 0 && is(pieces[at - 1], 'some') && leadsToName(pieces[at + 1]?.text ?? '')
}
const leadsToName = isOneOf('called', 'withSomebody')

/** "Save this picture", "Speicher das Passwort", "jot down the landlord's number": the last answer isn't what is meant. */
const isNoText = (what: string) => {
  const [first, ...others] = said(what).pieces.filter((piece) => !is(piece, 'please', 'end'))
  if (others.length > 0) return isThe(first) && is(others.at(-1), 'contact', 'numbered')
  return first !== undefined && (is(first, 'password') || isPicture.test(first.text))
}
const isPicture = new RegExp(`^(?:${sayingOf('somePictures')})$`, 'iu')

/** "Fais une note vocale : bon anniversaire", "Haz una nota de voz: …": what stands between the note and its text may say of which kind it is. */
const isOfOtherKind = (keep: string, what: string, clause: string) => {
  const [noun = '', ...before] = keep.split(' ').reverse()
  return before.length > 0 && says(noun, 'notes') && shortHead.test(what) && clause.includes(`${keep} ${what}`)
}
const shortHead = /^\p{Ll}[^:：,.\n]{1,20}[:：]/u

/** "Garde ça avec « merci »", "save that with the other one": what was told before is kept too, and only a model knows all of it. */
const isBesideThis = (keep: string, what: string) => endsInThis.test(keep) && withMore.test(what)
/** "Write that down, management has to OK it": the sum that was just told is meant, and the rest only says why. */
const isApartFromThis = (keep: string, clause: string) =>
  endsInThis.test(keep) && /^\s*[,，、]/u.test(clause.slice(clause.indexOf(keep) + keep.length))
const withMore = new RegExp(`^(?:${sayingOf('withSomebody')})(?!\\p{L})`, 'iu')

/** "Save this idea: a clock for cats" */
const isIdea = (clause: string) => says(/^[^:：]*(?=[:：])/.exec(clause)?.[0] ?? '', 'idea')
/** "As a task" names nothing, but what it is to become. */
const namedBehind = new RegExp(
  `(?:^|.*\\s)((?:${sayingOf('called', 'asName')})\\s+(?!(?:a|${sayingOf('aNew')})\\s)(\\S.*))$`,
  'iu',
)
/** "Save that under his name": who that is was said before, and a model writes it. */
const isNamedAfterSomebody = (what: string): boolean => ofSomebody(namedBehind.exec(what)?.[2] ?? '')
/** "Apunta para el mercado tomates y pan": whether that is a note, a list or a reminder, a model knows. */
const beginsWithPurpose = new RegExp(`^(?:${sayingOf('forPurpose')})\\s[^:：]+$`, 'iu')
/** "Note for him: left knee": who that is was said before, and a model writes it. */
const forWhom = new RegExp(`^[^:：]*(?<!\\p{L})(?:${sayingOf('forPurpose')})\\s([^\\s:：]+)\\s*[:：]`, 'iu')
const purposeBehind = new RegExp(`(?<!\\S)(?:${sayingOf('forPurpose')})\\s\\S.*$`, 'iu')
const countsKnown = (what: string) =>
  logOrder(what)?.entries.some(({ metric }) => !metric || LIFE98_METRICS.has(metric)) === true || tellsMoney(what)
/** "Note my share as an expense" is for the log, and no note of that name. */
const asExpense = saying('asExpense')

/** "Ana owes me 20 euros": a model knows whether that is to be counted. */
const tellsMoney = (text: string) => amountsIn(text).some(({ of }) => of === 'money')

/** "Note: the trip costs 12 euros": nobody has paid it. */
const tellsPrice = (what: string = ''): boolean =>
  said(what).pieces.some(({ marks }) => marks.has('price') && !marks.has('little'))

const courses = sayingOf('courses')

/** "Save this for my Biology course: a cell has a core" */
function courseSaid(clause: string): string | undefined {
  const head = clause.split(/[:：]/, 1)[0]!
  const isNamed = ({ name }: { name: string }) =>
    new RegExp(
      `(?<!\\p{L})(?:${escapePattern(name)}[\\s-]*(?:${courses})|(?:${courses}) (?:de |di |en )?${escapePattern(name)})(?!\\p{L})`,
      'iu',
    ).test(head)
  return state.studyShelf91.courses.find(isNamed)?.name
}

const behindCourse = (what: string): string => {
  const [head = '', ...rest] = what.split(/(?<=[:：])/)
  return rest.length > 0 && courseSaid(head) ? rest.join('').trim() : what
}

/** "My biology notes" and "meine Biologie-Notizen", for a course that is there. */
export function courseOf(name: string) {
  if (!says(name, 'notes')) return undefined
  const topic = said(name).pieces.flatMap(({ marks, text }) => {
    const [first = '', ...others] = text.split('-')
    return marks.has('little') || (marks.has('notes') && others.length === 0) ? [] : first
  })
  return courseNamed(state.studyShelf91, topic.join(' '))
}
