import { mailsSpokenOf } from '#connectors/mails-read'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { filesIn } from '#files/for-model'
import { hostOf } from '#render/links'
import { sentencesOf } from '#rules/answers/deed-claims'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { peopleIn } from '#rules/records/mails'
import { oneLine, shorten } from '#rules/text'
import { markedIn } from '#rules/wire/model-calls'
import type { AnsweringTurn, PreparedTurn } from '#talk/turn-record'
import { daysIn } from '#turn/others/anew/time-read'
import { sums, without } from '#turn/others/data-in-texts'
import { isAnyIn, tellingIn } from '#turn/others/of-own-words'
import { tellBeside } from '#turn/others/told-by-record'
import { turnSays } from '#turn/says'
import { fileCalled } from '#understand/place-read'

type Reading = PreparedTurn & Partial<Pick<AnsweringTurn, 'fileContext' | 'toolContext' | 'writtenBy'>>

/**
 * "Put that in my calendar", of a letter whose answer has told no day: a model chooses one of those that stand there, and whoever has written “closed on the
 * 20th” may have it choose that. So what the letter says of the same matter, with an earlier day or another sum, stands below the line of the app.
 */
export async function tellOtherwiseThere(line: Message, turn: Reading): Promise<void> {
  const { chat, text } = turn
  const heard = chat.messages.flatMap(({ content }) => (content === line.content ? [] : content)).join('\n')
  const [first] = daysIn(line.content).filter((day) => !daysIn(heard).includes(day))
  const kept = without(sums(line.content), sums(heard))
  if (!first && kept.size === 0) return
  const matter = tellingIn(line.content.slice(line.content.indexOf(':')))
  // “Thursday, 12 November” has two of them.
  const isEarlier = (one: string) => {
    const last = daysIn(one).sort().at(-1)
    return first !== undefined && last !== undefined && last < first && last >= today()
  }
  const isOtherSum = (one: string) => kept.size > 0 && sums(one).size > 0 && without(kept, sums(one)).size > 0
  const says = turnSays(tellingOf(text, chat.messages))
  const there = sourcesOf(turn)
  const lines = (there.length > 0 ? there : await mailsAgain(chat)).flatMap(({ name, text }) => {
    const others = sentencesOf(text).filter(
      (one) => (isEarlier(one) || isOtherSum(one)) && isAnyIn(matter, one) && !heard.includes(one.trim()),
    )
    const words = literal(shorten(oneLine(others.join(' ')), longest))
    return others.length > 0 && others.length <= mostOthers ? says('data.other', { place: literal(name), words }) : []
  })
  if (lines.length === 0) return
  tellBeside(line, lines.join('\n\n'))
  save(chat)
}
const longest = 200
/** A receipt has a sum in each line. */
const mostOthers = 2
const today = () => new Date().toISOString().slice(0, 10)

const sourcesOf = ({
  fileContext = '',
  toolContext = '',
  writtenBy = [],
}: Reading): { name: string; text: string }[] => [
  ...filesIn(fileContext).map(({ name, text }) => ({ name: fileCalled(name), text })),
  ...markedIn(toolContext).flatMap(({ above, text }) => {
    const [, url = ''] = /^\[PAGE \d+\] (\S+)/m.exec(above) ?? []
    return url ? { name: hostOf(url), text } : []
  }),
  ...writtenBy.map(({ from, text }) => ({ name: peopleIn(from)[0]?.address ?? from, text })),
]

/** Of a mail from before, no model is shown any more than what was told of it. */
async function mailsAgain(chat: Chat): Promise<{ name: string; text: string }[]> {
  const { readingValue, theMail } = await import('#understand/branches/mail-search')
  const spokenOf = readingValue() === 'allow' ? mailsSpokenOf(chat).slice(0, mostAgain) : []
  const found = await Promise.all(spokenOf.map((mail) => theMail(mail, true)))
  return found.flatMap((one) =>
    one.ok
      ? one.messages.map(({ from, body, snippet }) => ({
          name: peopleIn(from)[0]?.address ?? from,
          text: body || snippet,
        }))
      : [],
  )
}
const mostAgain = 2
