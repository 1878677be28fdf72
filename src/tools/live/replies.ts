/*
 * Keeps a reply from claiming that there were no tool results when there were. `guard16` lets a
 * reply through unless `denial16` finds a denial in it and `usesResults16` finds no trace of the
 * results. Otherwise it asks once more, and shows the results themselves if that reply is no
 * better.
 */
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import { chatWithFallbacksFor } from '#models/ask'
import { isPlumbingReply } from '#models/reply-guards'
import { cut } from '#rules/text'
import { groundedToolCtx33 } from '#tools/sections'

const denials = [
  /don['’]?t have (?:any )?(?:web |search )?results/i,
  /no (?:search|tool) results in this conversation/i,
  /don['’]?t have access to (?:any )?results/i,
  /can['’]?t give you .{1,40} from a source/i,
]

export function denial16(reply: string): boolean {
  return denials.some((denial) => denial.test(reply))
}

/**
 * The spaces at both ends make `includes` match whole words only, so " ice " is not found in "
 * nice ". Letters beyond a to z become spaces, so a reply in Cyrillic never counts as using the
 * results.
 */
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
    // The last two starts have fewer than three words left and don't count.
    return three.length === 3 && results.includes(run) && !question.includes(run)
  })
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
  if (!found || !denial16(reply) || usesResults16(reply, found, askText)) return reply
  const ask = () =>
    chatWithFallbacksFor(chatId, `${orderToUse}\n\nUser: ${askText}`, { fileCtx, toolCtx: found, generation })
  const again = await guard('Asking again with the results', ask, null)
  // A failed request counts as an empty reply, which the length check below turns away.
  const better = again?.failure ? '' : (again?.text.trim() ?? '')
  if (better.length > 10 && !denial16(better) && !isPlumbingReply(better)) return better
  // The heading in brackets is meant for the model, so the user doesn't see it.
  const shown = cut(found.replace(/\[TOOL RESULTS[^\]]*\]\n?/g, '').trim(), 1800)
  return `Here is what I found:\n\n${shown}\n\n(The assistant service that answered had trouble using these results, so I’m showing you the results directly.)`
}
