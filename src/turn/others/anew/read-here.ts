import { answerAlone, isAnswer, isOfApp, latestAnswer } from '#chats/messages/latest-answer'
import { surelyOwn, wordsOfUser } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { filesIn } from '#files/for-model'
import { forOthers } from '#render/markdown'
import { sentencesOf } from '#rules/answers/deed-claims'
import { isUnlisted, tellingOf } from '#rules/language/languages'
import { markedIn } from '#rules/wire/model-calls'
import { reminderNamed, reminderTold } from '#schedule/reminders-here'
import { lastRead, withoutQuestions } from '#turn/orders/as-read'
import { isSaidByApp } from '#turn/others/had-read'
import {
  areAllIn,
  areFiguresIn,
  filesSentNow,
  hasReadNew,
  isAnyIn,
  isSteered,
  type Reading,
  tellingIn,
} from '#turn/others/of-own-words'
import { bringsTexts } from '#turn/others/whose-word'
import { withoutPlaces } from '#understand/place-read'
import { placeOfTold } from '#understand/told-before'
import { isQuestion } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import { is, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

// What was said and read in a chat. An order that is written anew is filled from here, and one thing decides how: whether the user has had it before them.

/** Something that was told here, by whom, and so whether it was shown. */
export interface Line {
  text: string
  /** The one time of it that is meant */
  time?: string
  /** Of “9 to 18”, whether it is the second */
  isEnd?: boolean
  /** What the app has listed there, without the hour and the service of each */
  names?: readonly string[]
  /** What was asked for it */
  asked: string
  /** All but what stands in a `file`, a page or a mail alone the user has had on their screen. */
  by: 'answer' | 'user' | 'reminder' | 'file'
  /** An answer out of a mail, a page or a file */
  isOfOthers?: boolean
}

/** Others have had their say here, and the user was told of it. What was looked up or sent just now stands on no screen yet. */
export const isAllTold = (turn: Reading): boolean => isSteered(turn) && !hasReadNew(turn) && !filesSentNow(turn)

/** All that has stood on the screen in this chat. Whose word it is, below an answer, tells nothing itself. */
export const seenHere = ({ messages }: Pick<Chat, 'messages'>): string => messages.map(seenIn).join('\n')

/** What the user was asked they have seen, but nobody has read it to them. What they have sent off they know. */
export function seenIn({ content, confirm74 }: Message): string {
  if (!confirm74) return content
  const { resolved, buttons, fields = {} } = confirm74
  return resolved === buttons[0]?.id ? Object.values(fields).join('\n') : ''
}

/** What the user has said, and was answered just now */
export const heardIn = ({ messages }: Chat): string =>
  [...wordsOfUser(messages), latestAnswer({ messages })?.content ?? ''].join('\n')

/** "Add that to my sheet": what the user has just read, each word and figure of it, tells nobody there anything else. */
export function isShown(value: unknown, chat: Chat, beside: string = ''): boolean {
  const text = (typeof value === 'string' ? value : (JSON.stringify(value) ?? '')).replace(/["[\]{}:]/g, ' ')
  const heard = `${heardIn(chat)}\n${beside}`
  return (
    /[\p{L}\p{N}]/u.test(text) && !text.includes('@') && areAllIn(tellingIn(text), heard) && areFiguresIn(text, heard)
  )
}

/** Nobody says "that" of what the app itself has told or asked, as “Saved”, “Add an event?” and a reminder that has come. */
export const answersOf = ({ messages }: Pick<Chat, 'messages'>): number[] =>
  messages.flatMap((one, at) =>
    isAnswer(one) && !one.confirm74 && !isOfApp(one) && !reminderTold(one.id20) && !isSaidByApp(one.content) ? at : [],
  )
export const mostThat = 4

/** The latest of them. “Done, I will remind you …” is none. */
export const answerRead = (chat: Chat): string =>
  lastRead({ messages: chat.messages.slice(0, (answersOf(chat).at(-1) ?? -1) + 1) })

/** What the latest answers tell, with what was asked for the last and for those out of a mail or a page: “640 euros” is said of Rolf. */
export function toldAsThat(turn: Reading): string {
  const { messages } = turn.chat
  const asked = (at: number) => (messages[at - 1]?.role === 'user' ? `${messages[at - 1]!.content}\n` : '')
  const told = answersOf(turn.chat)
    .slice(-mostThat)
    .map((at, place, { length }) => {
      const { whence = '', content } = messages[at]!
      return `${whence || place === length - 1 ? asked(at) : ''}${content}\n${whence}`
    })
  // Of a file or a page of before, the user has read what an answer has told.
  const now = [filesSentNow(turn), hasReadNew(turn) ? (turn.toolContext ?? '') : '']
  return [...told, turn.message?.content ?? '', ...now].join('\n')
}

/** “- 14:00: **Dentist** — Google Calendar” */
const planned = /^- .*?\*\*(.+)\*\* — /gm

/** “My account is …” – “Noted.”: in a chat that somebody has shared, they have told it, and the answer tells nothing. */
const isNod = (messages: readonly Message[], at: number): boolean =>
  messages[at - 1]?.brought === true && placeOfTold(messages.slice(0, at + 1)) === at - 1

/** All that was shown, the latest first. Nobody says "that" of what the app itself has told, as “Saved”, or of what they have asked. */
export function shownIn({ chat, message }: Reading, isLately: boolean): Line[] {
  const { messages } = chat
  const answers = answersOf({ messages })
  const [firstAnswer = 0, firstOwn = 0] = isLately ? [answers.slice(-mostThat)[0], (answers.at(-1) ?? 0) - 1] : []
  const shown = messages.map((one, at): Line => {
    const before = messages[at - 1]
    if (answers.includes(at) && at >= firstAnswer)
      return {
        // A remark in it, or the title of a link, nobody sees.
        text: withoutQuestions(
          forOthers(isNod(messages, at) ? before!.content : answerAlone({ messages: [one] }).content),
        ),
        ...(one.across === 'plans' && {
          names: Array.from(one.content.matchAll(planned), ([, name]) => forOthers(name!)),
        }),
        asked: before?.role === 'user' ? surelyOwn(before) : '',
        by: 'answer',
        isOfOthers: bringsTexts(one, chat) || Boolean(one.whence ?? one.brought ?? before?.files),
      }
    // "Next one in a year", of the reminder that has come or was ticked off
    const reminder = at >= firstOwn && (reminderNamed(one.reminderId) ?? reminderTold(one.id20))
    if (reminder) return { text: withoutPlaces(reminder.text ?? '', chat), asked: '', by: 'reminder' }
    // “I measured 226 volts. Is that much?”
    const isOwn = one.role === 'user' && !one.ofTask && one !== message && at >= firstOwn
    // "Do it", "Save the recipe" and "And the day before" tell nothing. What was asked about it first stands between.
    const next = messages.findIndex(({ role }, place) => place > at && role === 'user')
    const isDone = messages
      .slice(at + 1, next < 0 ? undefined : next)
      .some(({ ordered, confirm74 }) => ordered || confirm74?.kind === 'keep-read')
    const isOrder = (told: string) =>
      isToldAsOrder(told) ||
      (isDone &&
        (isUnlisted(tellingOf(told, messages)) ||
          says(told, 'it') ||
          is(said(told).pieces[0], 'and', 'store', 'keep', 'notes')))
    const isTold = (said: string) => !isQuestion(said) && !isOrder(said) && tellingIn(said).length > 0
    const told = isOwn ? sentencesOf(surelyOwn(one)).filter(isTold) : []
    return { text: told.join(' '), asked: '', by: 'user' }
  })
  // "Zolan at 8, with water. Note it"
  const clauses = clausesOf(message?.content ?? '')
  // "Save his name" is the order itself, however it is built.
  const now = clauses.length > 1 ? clauses.filter((one) => !isToldAsOrder(one) && !isQuestion(one)) : []
  return [...shown.reverse(), { text: now.join(' '), asked: '', by: 'user' as const }].filter(({ text }) => text)
}

/**
 * "Look into Dr Vega’s mail, and tell me a day before the visit": of the mails that were looked up for this very message, the one whose writer the user names, or
 * else the only one that speaks of it. "Remind me an hour before the party" may come with the file that tells when that is. Nobody has told them of it yet.
 */
export function readJustNow(own: string, turn: Reading): string {
  const { writtenBy = [] } = hasReadNew(turn) ? turn : {}
  const mails = writtenBy.filter(({ isInvitation, isForged }) => !isInvitation && !isForged)
  const words = tellingIn(own)
  const named = (['from', 'text'] as const).map((part) => mails.filter((one) => isAnyIn(words, one[part])))
  const [only] = [mails, ...named].find(({ length }) => length === 1) ?? []
  return only?.text ?? filesSentNow(turn).slice(0, longestRead)
}
/** Whoever sends a whole book is asked when. */
const longestRead = 20_000

/** What stands in the files and pages that a model has before it, whether an answer has told of it or not. The sums of a table are the app's own. */
export const sentencesThere = ({ fileContext = '', toolContext = '', figures = '' }: Reading): string[] =>
  [...filesIn(fileContext), ...markedIn(toolContext.replace(figures, ''))].flatMap(({ text }) =>
    text.split('\n').flatMap(sentencesOf),
  )

/** A quick model sorts messages without the files that were sent before. */
export const isFileUnread = ({ chat, fileContext }: Reading): boolean =>
  fileContext === undefined && chat.fileTainted === true
