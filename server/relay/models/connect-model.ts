/*
 * Connects the page's choice of a language model to the legs that answer chats. The leg with the
 * id `LOCAL` is where both meet: `settings.legs` holds it as it was at the start, `models.legs` as
 * it is in use now. Keeping or forgetting a server first changes what is stored and then calls
 * `answer`, which reads the store and swaps the leg, so the next question goes to the new one
 * without a restart.
 */
import type { ServerRefused } from '#rules/wire/model-routes'
import { PATIENCE } from '#rules/wire/patience'
import type { Capability } from '../ground'
import { taskFor } from './chat-request'
import { type Chosen, chosenServer, type Server } from './chosen-server'
import { connectsServer, hasNoModel, refuse, refusesKey } from './connect-server'
import { type ModelFailure, whatHappened } from './failures'
import { type Leg, LOCAL } from './model-addresses'
import { listModels, watchOver } from './model-server'
import { connectModels } from './try-models'

/** The model that answers by default. */
export const connectModel: Capability = (relay, { models, secrets, settings }) => {
  const usual = settings.legs.find(({ id }) => id === LOCAL)!
  const now = () => models.legs.find(({ id }) => id === LOCAL)!
  // A leg that nobody has set is passed as null, so that `from()` says 'nowhere' instead of
  // 'environment'.
  const kept = chosenServer(secrets, 'model', usual.isSet ? usual : null)
  const answer = () => models.connect(kept.from() === 'page' ? legAt(kept.now()!) : usual)
  // `now` comes from the legs in use, not from `kept`, whose own would be null while nothing is
  // set or connected. So a request with a name alone still has an address to start from.
  const chosen: Chosen = {
    ...kept,
    now,
    keep(server) {
      kept.keep(server)
      answer()
    },
    forget() {
      kept.forget()
      answer()
    },
  }
  // A server kept before a restart takes its place here, before the routes below exist.
  answer()
  connectsServer(relay, settings, {
    ...{ path: '/model', name: 'model', setting: 'MODEL_URL', example: 'https://models.example/v1', chosen },
    tryOut: (server, signal) => tryOut(legAt(server), signal),
    offered: (signal) => listModels(now(), signal),
    // A local server is found by itself, and another service may answer in place of it.
    isFound: async (signal) =>
      models.legs.length > 1 || (await listModels(now(), signal).catch((): string[] => [])).length > 0,
  })
}

const legAt = ({ url, key, model }: Server): Leg => ({ id: LOCAL, url, key, model, isSet: true })

const question = taskFor('Answer with one word.', 'Are you there?', { max_tokens: 16 })

/** The model itself has to answer: many servers list their models to everybody, whatever the key. */
async function tryOut(leg: Leg, caller: AbortSignal): Promise<ServerRefused | null> {
  const watch = watchOver(caller)
  watch.expectWithin(PATIENCE.relay.trial)
  // The list is asked for alongside the question and under the caller's signal, not the watch's:
  // it has to outlive the trial's time limit, since the `catch` below decides by it. Its own
  // failure counts as an empty list.
  const offered = listModels(leg, caller).catch((): string[] => [])
  try {
    const outcome = await connectModels([leg]).whole(question, watch.signal)
    return 'reply' in outcome ? null : explained(leg, outcome.failures[0]!.failure, await offered)
  } catch (error) {
    // Only the time limit leads on from here. If the caller has gone or something else was thrown,
    // there is no verdict to give.
    if (!watch.signal.aborted || caller.aborted) throw error
    // It may be loading, which can take minutes. Where the server offers the model, it is the right one.
    const models = await offered
    // With "small" typed, a list of "small" and "big" passes and one of "big" alone doesn't. With
    // no name typed, one offered model is enough.
    if (leg.model ? models.includes(leg.model) : models.length > 0) return null
    return refuse('NO_ANSWER', `The server at ${leg.url} is there, but its model gave no answer in time.`)
  } finally {
    watch.end()
  }
}

/**
 * The code also steers `firstThatWorks`: after 'ADDRESS' it goes on to the next form of the
 * address, such as the one without `/v1`, while any other code ends the search. That is why a
 * missing model at a server that lists none counts as a wrong address.
 */
function explained(leg: Leg, failure: ModelFailure, models: string[]): ServerRefused {
  const { code, finding, needsSetUp } = failure
  if (finding) return refuse('ADDRESS', `What answers at ${leg.url} is no server for language models.`)
  if (code === 'PROVIDER_AUTH') return refusesKey(leg)
  if (code === 'MODEL_NOT_ALLOWED') {
    if (models.length === 0) return refuse('ADDRESS', `The server at ${leg.url} offers no model at this address.`)
    return hasNoModel(leg, models)
  }
  return refuse(code === 'PROVIDER_DOWN' && needsSetUp ? 'ADDRESS' : 'NO_ANSWER', whatHappened(leg.url, failure))
}
