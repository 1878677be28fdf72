import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { chatWithFallbacksFor } from '#models/ask'
import { isPlumbingReply } from '#models/reply-guards'
import { askAfterTalk } from '#models/small-calls'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { tellingOf } from '#rules/language/languages'
import { cut, oneLine } from '#rules/text'
import { toolsSays } from '#tools/says'
import { groundedToolCtx33 } from '#tools/what-was-found'
import { eachSayingOf } from '#wishes/patterns'

const denials = [
  /don['’]?t have (?:any )?(?:web |search )?results/i,
  /no (?:search|tool) results in this conversation/i,
  /don['’]?t have access to (?:any )?results/i,
  /can['’]?t give you .{1,40} from a source/i,
]

export function denial16(reply: string): boolean {
  return denials.some((denial) => denial.test(reply))
}

const wordsOf = (text: string) =>
  ` ${text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()} `

/** Three words in a row that stand in the results, and not in the question, can only come from there. */
export function usesResults16(reply: string, toolCtx: string, askText: string): boolean {
  const [results, question] = [wordsOf(toolCtx), wordsOf(askText)]
  const words = wordsOf(reply).trim().split(' ')
  return words.some((_, at) => {
    const three = words.slice(at, at + 3)
    const run = ` ${three.join(' ')} `
    return three.length === 3 && results.includes(run) && !question.includes(run)
  })
}

/** In any language, what was found shows in a number, a name or the number of a source. */
function takesFrom(reply: string, toolCtx: string, askText: string): boolean {
  const told = reply.match(/\[\d+\]|\d[\d.,]*\d|(?<=[\p{L}\d,] )\p{Lu}\p{L}{3,}/gu) ?? []
  const isNew = (one: string) => one.startsWith('[') || (toolCtx.includes(one) && !askText.includes(one))
  return told.some(isNew) || usesResults16(reply, toolCtx, askText)
}

/** What goes on for longer than this tells something, whatever it denies, and “Ann” denies nothing. */
export const longestDenial = 250
const shortestDenial = 8
const patience = 30_000
/** "Yes, it is up.", and neither "对不起，…" nor "Si quieres, …", which only begin with the same letters. */
const agrees = new RegExp(`^\\P{L}*(?:${eachSayingOf('agrees')})[*_]*[,.!，。！]`, 'iu')

/**
 * "I have no access to live data", said below the data: no list knows all the words for it. So the model itself tells
 * whether such a text answers anything. One that only says the same once more doesn't. Null where it says neither.
 */
export async function isAnswer(chat: Chat, asked: string, reply: string, stop: AbortSignal): Promise<boolean | null> {
  if (reply.length < shortestDenial || reply.length > longestDenial || agrees.test(reply)) return reply !== ''
  const question = `Question: “${cut(oneLine(asked), 300)}”\nReply: “${oneLine(reply)}”\n[Does the reply answer the question? One that says it has no data, or can't look it up, doesn't. Answer yes or no.]`
  const said = await askAfterTalk(chat, question, 'Answer with one word.', patience, stop)
  return oneLine(said) === oneLine(reply) ? false : yesOrNo(said)
}

const orderToUse =
  'Your previous reply ignored the tool results provided. You must use them. Answer the user’s question using ONLY the supplied results. Quote the relevant text verbatim, then answer. Do not claim no results were provided.'

/** A reply that denies having results gets one more chance; then the results are shown as they are. */
export async function guard16(
  chatId: string,
  askText: string,
  fileCtx: string,
  toolCtx: string,
  reply: string,
  generation?: Generation,
): Promise<string> {
  const found = groundedToolCtx33(toolCtx)
  if (!found || takesFrom(reply, found, askText)) return reply
  const chat = state.chats[chatId]
  const isDenial = async () =>
    chat && generation && (await isAnswer(chat, askText, reply, generation.controller.signal)) === false
  if (!denial16(reply) && !(await isDenial())) return reply
  const ask = () =>
    chatWithFallbacksFor(chatId, `${orderToUse}\n\nUser: ${askText}`, { fileCtx, toolCtx: found, generation })
  const again = await guard('Asking again with the results', ask, null)
  const better = again?.failure ? '' : (again?.text.trim() ?? '')
  const isBetter = better.length > 10 && !denial16(better) && oneLine(better) !== oneLine(reply)
  if (isBetter && !isPlumbingReply(better)) return better
  const shown = cut(found.replace(/\[TOOL RESULTS[^\]]*\]\n?/g, '').trim(), 1800)
  const says = toolsSays(tellingOf(askText, chat?.messages ?? []))
  return `${says('found.here')}\n\n${shown}\n\n(${says('found.trouble')})`
}
