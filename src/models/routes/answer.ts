import { servicesFor } from '#models/adapter-services'
import { noteToolsInWords } from '#models/long-talks/room-for-talk'
import { finishReply, messagesOf, namingPictures, seenMessagesOf, withoutPictures } from '#models/read-reply'
import { MOST_THOUGHTS } from '#models/read-stream'
import { agentStatusBody38 } from '#models/relay-chat'
import { routeCalls } from '#models/routes/calls'
import { asFailure } from '#models/routes/failures'
import { ANTHROPIC_CONTEXT } from '#models/routes/messages'
import { pictureBlocks, seesPictures } from '#models/routes/pictures'
import type { WireError } from '#models/routes/request'
import { pageServices, type RouteServices } from '#models/routes/services'
import type {
  AdapterServices,
  Answer,
  ModelCall,
  ModelMessage,
  RelayOptions,
  RouteInUse,
  ToolCall,
  ToolDeclaration,
} from '#models/types'
import { recordVisionCap } from '#rules/media/model-sees'
import { cut } from '#rules/text'
import type { MessagesAnswer } from '#rules/wire/messages-answer'
import type { HistoryMessage } from '#rules/wire/messages-history'
import { stateOfBrowser } from '#rules/wire/model-calls'
import { canTalk, PROVIDER, providerModelId } from '#rules/wire/models-by-service'
import { type CatalogueEntry, DS_BUILTIN_CATALOG } from '#rules/wire/provider-catalogue'

interface Question {
  route: RouteInUse
  call: ModelCall
  options: RelayOptions
  services: RouteServices
  tools: ToolDeclaration[]
  system: string
  talk: ModelMessage[]
}

/**
 * The part of an Answer that the inner steps can fill. The model is added by askUsual, the leg by
 * askRoute.
 */
type Told = Pick<Answer, 'text' | 'finish' | 'thinking' | 'toolCalls' | 'context'>

/** Asks the provider that answers in the place of the relay's own models, in the form that it speaks. */
export async function askRoute(
  route: RouteInUse,
  call: ModelCall,
  options: RelayOptions = {},
  given?: Partial<AdapterServices>,
): Promise<Answer> {
  const services = pageServices(given)
  const question = { ...questionFor(call, services), route: withOwnModel(route), call, options, services }
  const cleaning = servicesFor(given)
  try {
    const { text, thinking = '', toolCalls = [], finish, model, context } = await askUsual(question)
    return {
      text: finishReply(text, cleaning, toolCalls),
      finish,
      leg: PROVIDER,
      model,
      context,
      thinking: cut(thinking, MOST_THOUGHTS),
      toolCalls,
    }
  } catch (error) {
    // asFailure hands back errors that it has no meaning for, so a Stop is thrown on unchanged.
    throw asFailure(error as WireError, question.route)
  }
}

/** What a provider answers with that doesn't have the usual model, by that. */
const ownModels = new Map<string, string>()

const usualOf = ({ name, model }: RouteInUse): string => providerModelId(name, model)

function withOwnModel(route: RouteInUse): RouteInUse {
  return { ...route, model: (route.standsIn && ownModels.get(usualOf(route))) || route.model }
}

/** Nobody has chosen the model of a provider that stands in, so any of its models will do. */
async function askUsual(question: Question): Promise<Told & { model: string }> {
  const { route, services } = question
  try {
    return { ...(await askAbout(question)), model: route.model }
  } catch (error) {
    // Any other error, or a 404 on a route that doesn't stand in, goes on to the caller: a chosen
    // model is not swapped silently.
    if (!route.standsIn || (error as WireError).code !== 'HTTP_404') throw error
    // The empty models list matters: listModels would otherwise fall back to the route's own
    // models or the built-in catalogue, and offer ids that this provider hasn't confirmed.
    const offered = await routeCalls(services).listModels({ ...route, models: [] })
    const own = offered.find(({ id }) => id !== route.model && canTalk(id))
    if (!own) throw error
    const answer = await askAbout({ ...question, route: { ...route, model: own.id } })
    // Set after the answer has come, so a replacement that fails as well is not remembered.
    ownModels.set(usualOf(route), own.id)
    return { ...answer, model: own.id }
  }
}

function questionFor(
  { payload, generation }: ModelCall,
  { toolsBody48 }: RouteServices,
): Pick<Question, 'tools' | 'system' | 'talk'> {
  // System messages are taken out of the talk and joined with the browser's state, a blank line
  // between them. Blank parts are dropped: “A”, “ ” and no state give just “A”.
  const messages = typeof payload === 'string' ? messagesOf(payload) : payload
  const { tools = [] } = toolsBody48(generation)
  const { agentStatus } = agentStatusBody38({ tools }, generation)
  const told = messages.filter(({ role }) => role === 'system').map(({ content }) => content)
  return {
    tools,
    system: [...told, agentStatus ? stateOfBrowser(agentStatus) : ''].filter((text) => text.trim()).join('\n\n'),
    talk: messages.filter(({ role }) => role !== 'system'),
  }
}

/** A provider that refuses tools is asked without them, and told of them in words from then on. */
async function askAbout(question: Question): Promise<Told> {
  const { tools, options, services } = question
  try {
    return await askSeeing(question)
  } catch (error) {
    // The code doesn't say what was invalid, so the tools are merely a guess. Without tools there
    // is nothing to leave out, and the error stands.
    if (tools.length === 0 || (error as WireError).code !== 'INVALID_REQUEST') throw error
    // The tools have to go in both places: inMessages reads them from the question, while
    // inCompletions leaves them to askOpenAI, which takes them from toolsBody48.
    const answer = await askSeeing({ ...question, tools: [], services: { ...services, toolsBody48: () => ({}) } })
    // Reached when the request without tools succeeded. If that one fails too, its error is thrown
    // and nothing is noted.
    noteToolsInWords(options.model ?? '', true)
    return answer
  }
}

/** A model that turns out to see nothing is asked once more, and told that there are pictures. */
async function askSeeing(question: Question): Promise<Told> {
  const { route, talk } = question
  const ask = route.api === 'deepseek' || route.api === 'anthropic' ? inMessages : inCompletions
  if (!talk.some(({ pictures }) => pictures?.length)) return ask(question)
  const unseen = { ...question, talk: talk.map(withoutPictures) }
  if (!seesPictures(route)) return ask(unseen)
  // Together with askAbout, one model can be asked four times: with tools and pictures, with tools
  // alone, with pictures alone, and with neither.
  try {
    return await ask(question)
  } catch (error) {
    if ((error as WireError).code !== 'INVALID_REQUEST') throw error
    const answer = await ask(unseen)
    // Recorded after the pictureless request has worked. A request refused for another reason
    // fails again above, and doesn't mark the model as blind.
    recordVisionCap(localStorage, route.model, false, Date.now())
    return answer
  }
}

async function inMessages({ route, call, options, services, tools, system, talk }: Question): Promise<Told> {
  const { generation, signal, onText, onSign, onAtWork } = call
  const all = talk.flatMap(({ pictures = [] }) => pictures)
  // The blocks for the whole talk are fetched together and then looked up by picture. One without
  // a block is left out of the content, while namingPictures still gets it for the text.
  const seen = await pictureBlocks(all, route, services, { generation, signal })
  const messages = talk.map(
    ({ role, content, pictures = [] }): HistoryMessage => ({
      role,
      content: [
        ...pictures.flatMap((picture) => seen.get(picture) ?? []),
        { type: 'text', text: namingPictures(content, pictures) },
      ],
    }),
  )
  // Such a provider wants the user to begin.
  const asked = messages.slice(messages.findIndex(({ role }) => role === 'user'))
  const about = {
    system,
    purpose: options.purpose,
    maxTokens: options.maxTokens,
    tools: tools.map(({ function: { name, description, parameters } }) => ({
      name,
      description,
      input_schema: parameters,
    })),
    model: route.model,
    catalog: [entryOf(route)],
    generation,
    onText,
    onSign,
    onAtWork,
  }
  const effort = effortFor(route, options)
  const calls = routeCalls(services)
  // The two calls name the effort differently, and the temperature goes to DeepSeek alone. A null
  // temperature becomes undefined here.
  const answer = await (route.api === 'deepseek'
    ? calls.providerDeepSeek(asked, { ...about, effort, temperature: options.temperature ?? undefined }, signal)
    : calls.providerAnthropicChat(route, asked, { ...about, reasoningEffort: effort }, signal))
  return {
    text: answer.text,
    finish: answer.stopReason === 'max-tokens' ? 'length' : 'stop',
    context: route.api === 'deepseek' ? entryOf(route).ctx : ANTHROPIC_CONTEXT,
    thinking: answer.thinking,
    toolCalls: answer.toolCalls.map(asToolCall),
  }
}

/** The provider knows its models itself, also those that are newer than this app. */
function entryOf({ model }: RouteInUse): CatalogueEntry {
  const known = DS_BUILTIN_CATALOG.find(({ id }) => id === model)
  // An unknown model borrows the limits of the first catalogue entry, but is listed as reading
  // text alone.
  return known ?? { ...DS_BUILTIN_CATALOG[0]!, id: model, name: model, modalities: ['text'] }
}

function asToolCall({ id, name, input }: MessagesAnswer['toolCalls'][number]): ToolCall {
  // A tool without arguments may come with an empty input, which isn't JSON; “{}” can be parsed.
  return { id, type: 'function', function: { name, arguments: input || '{}' } }
}

async function inCompletions({ route, call, options, services, system, talk }: Question): Promise<Told> {
  const { generation, signal, onText, onSign, onAtWork } = call
  const asked = seenMessagesOf(talk)
  const { maxTokens, purpose } = options
  // No effort is handed on, so askOpenAI falls back to “off”. The tools reach it through the
  // services.
  const answer = await routeCalls(services).providerOpenAIChat(
    route,
    system ? [{ role: 'system', content: system }, ...asked] : asked,
    { model: route.model, maxTokens, purpose, generation, onText, onSign, onAtWork },
    signal,
  )
  return { ...answer, finish: answer.stopReason === 'length' ? 'length' : 'stop' }
}

/** Only people wait for a thought: small calls, which belong to no chat, go without. */
function effortFor({ reasoningEffort }: RouteInUse, { effort, sessionId }: RelayOptions): string {
  if (!sessionId) return 'off'
  // Within a session, “off” counts as no wish: the route's own effort is used then.
  return effort && effort !== 'off' ? effort : reasoningEffort
}
