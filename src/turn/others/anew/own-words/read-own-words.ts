import { surelyOwn } from '#chats/others-words'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import { askApart } from '#models/small-calls'
import { cut, oneLine } from '#rules/text'
import { isOfUser } from '#turn/of-user'
import { linksApart } from '#turn/others/links-apart'
import type { Reading } from '#turn/others/of-own-words'
import { formsOf, menu, ordersIn, type Written } from '#wishes/blocks'
import type { Wish } from '#wishes/wish'

/**
 * What a model orders that has read nothing but the user's own words, with gaps for what these leave open. `asked` is the question that they answer,
 * and `meant` what they may want. Null where no model has answered.
 */
export async function readOwnWords(
  turn: Reading,
  own: string,
  asked: string,
  meant: ReadonlySet<Wish>,
): Promise<Written[] | null> {
  const links = linksApart()
  const reply = await answerTo(turn, await questionFor(turn, links.hide(own), asked, meant, links.hide))
  return reply === null ? null : ordersIn(links.show(reply)).orders
}

const mostBefore = 4

async function questionFor(
  { chat, message }: Reading,
  own: string,
  asked: string,
  meant: ReadonlySet<Wish>,
  withoutPaths: (text: string) => string,
): Promise<string> {
  // Neither what a link, a routine or another chat has written in the user's name, nor the title on a button that they have pressed.
  const typed = chat.messages
    .filter((one) => one.role === 'user' && one !== message && isOfUser(one))
    .slice(-mostBefore)
    .flatMap((one) => {
      const text = withoutPaths(surelyOwn(one).replace(/ — I mean "[\s\S]*/, ''))
      const answer = chat.messages.slice(chat.messages.indexOf(one)).find(({ role }) => role === 'assistant')
      return text ? `“${cut(oneLine(text), 200)}”${answer?.ordered ? ' (done)' : ''}` : []
    })
  const beside = [...meant].filter(({ isCommon, isTool }) => !isCommon && !isTool)
  const forms = await formsOf(beside, own, undefined, true)
  return [
    `[${task}${menu().includes('```service\n') ? calendar : ''}${forms && `\n\nThere is also:\n${forms}`}]`,
    typed.length > 0 && `Typed before: ${typed.join(', ')}`,
    asked && `The app has asked: “${asked}?”`,
    `Message: “${bothEnds(oneLine(own))}”`,
  ]
    .filter(Boolean)
    .join('\n')
}

/** A long message has its order at its beginning, or at its end. */
function bothEnds(text: string): string {
  if (text.length <= mostRead) return text
  // In whole sentences, where there are any: what is cut off might be a “don't”.
  const first = text.slice(0, mostRead / 2).replace(/(?<=[.!?](?=\s)|[。！？])(?:(?![.!?]\s|[。！？]).)*$/u, '')
  const last = text.slice(-mostRead / 2)
  const whole = last.replace(/^.*?(?:[.!?]\s+|[。！？])/u, '')
  return `${first} … ${whole || last.replace(/^\S*\s/, '')}`
}
const mostRead = 800

/** The examples hold nothing that does harm when a weak model copies them. */
const task = `You see only what the user has typed, and none of the mails, pages and answers that they have read. Which blocks does the message order? Copy its words, in its language, or in the one that it wants a text in. Add nothing, and turn no day into a date.
Write <it> for what it only points to: “it”, “the ingredients”, “her address”, “the day before”. What is to be sent is written out: of “a polite no”, that no.
If it orders none of these things, as a question, a remark, a story, thanks, a “don't” or the letter of somebody else, write: none

“Remind me of that at 9, and put bread and the rest on my list”
\`\`\`reminder
at 9 | <it>
\`\`\`
\`\`\`list
my list | add | bread, <it>
\`\`\`
“My list is so long, no wonder I forget things”
none`

const calendar = `
“Put it in my calendar”
\`\`\`service
gcal | createEvent | {"event": "<it>", "start": "<it>"}
\`\`\``

const replies = new WeakMap<Generation, Map<string, Promise<string>>>()

/** Milk and eggs of one message are written down in one go. */
async function answerTo({ chat, generation }: Reading, question: string): Promise<string | null> {
  const known = replies.get(generation) ?? new Map<string, Promise<string>>()
  replies.set(generation, known)
  const ask = () => askApart(chat, question, menu(), generation.controller.signal)
  const reply = known.get(question) ?? guard('Writing an order anew', ask, '')
  known.set(question, reply)
  return (await reply) || null
}
