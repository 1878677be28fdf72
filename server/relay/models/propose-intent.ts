import { parseModelJson } from '#rules/answers/replies'
import { isRecord } from '#rules/record'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { taskFor } from './chat-request'

/** The page waits five seconds for a proposal before it asks a model at length. */
const patience = 4_500
/** A model that was too slow twice, as on many a user's own machine, would only hold up the long call. */
const mostMisses = 2
const rest = 600_000

/**
 * Only plain talk is settled here, so that small talk gets its answer without a long call first. Everything that
 * makes the app do something needs the arguments that the long call finds.
 */
const settled = ['chat', 'question']

export const routerPrompt = `You sort messages that a user sends to a personal assistant. Answer with one JSON object and nothing else.
{"intent":"chat"}: small talk, thanks, opinions, or writing that is wanted in the reply itself.
{"intent":"question"}: a question about general knowledge that has been true for years.
{"intent":"unsure"}: everything else. That is above all whatever the assistant could do, keep or look up for the user, also where it is only told ("we are out of milk", "ran 5 km"), whatever needs today's facts, a file or what is known of the user, whatever refers to something said before, and whatever you doubt.`

export const route: Capability = (relay, { models }) => {
  let misses = 0
  let restsUntil = 0

  relay.post('/route', async (context) => {
    const body = await readJson(context)
    const message = isRecord(body) && typeof body.message === 'string' ? body.message.slice(0, 2000).trim() : ''
    const { signal } = context.req.raw
    const model = await models.whoAnswers(taskFor(routerPrompt, message), signal).catch(() => null)
    // Nobody waits for a call that sorts: such a model finds out while it answers.
    const unsure = () => ({ intent: 'unsure', ...(model && !models.isQuick(model) && { isSlow: true }) })
    if (unsure().isSlow) return context.json(unsure())
    const noteSlow = () => model && models.wasSlow(model)
    return context.json((message && (await propose(message, signal, noteSlow))) || unsure())
  })

  async function propose(message: string, caller: AbortSignal, noteSlow: () => void): Promise<object | null> {
    if (Date.now() < restsUntil) return null
    const limit = AbortSignal.timeout(patience)
    try {
      const outcome = await models.whole(
        taskFor(routerPrompt, message, { max_tokens: 40 }),
        AbortSignal.any([caller, limit]),
      )
      misses = 0
      const proposal = 'reply' in outcome ? parseModelJson(outcome.reply.content ?? '') : null
      if (!isRecord(proposal) || !settled.includes(String(proposal.intent))) return null
      return { intent: proposal.intent, what_user_wants: message }
    } catch {
      if (limit.aborted) {
        misses += 1
        noteSlow()
      }
      if (misses >= mostMisses) {
        misses = 0
        restsUntil = Date.now() + rest
      }
      return null
    }
  }
}
