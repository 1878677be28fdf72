/*
 * Turns one Slack event into at most one adapter call, or into a plain answer when nothing has to
 * be done. The checks run in a fixed order: event shape, the signature flag, messages of bots,
 * required fields, and whether the bot is meant at all. What remains is either a "!" command,
 * looked up in a table that gives its adapter and extra fields, or a message handed to the
 * processing adapter with the fixed bot settings.
 */
import { adapterOf } from '#operations/kit/adapters'
import { call, id, invalid, missing, type Operation, ready, text } from '#operations/meta-business/frame'
import { isRecord, recordOf } from '#rules/record'

const threads = 'Slack thread controls are not connected.'

/** Said in a thread, they steer the bot instead of asking it something. */
const commands = {
  mute: ['setSlackThreadMode', { muted: true }, threads],
  unmute: ['setSlackThreadMode', { muted: false }, threads],
  stop: ['stopSlackThreadRun', { userRequested: true }, 'The Slack stop action is not connected.'],
} as const

/** What the bot may do, what it has to ask for, and which operations of ours do the work. */
const bot = {
  requestedFeatures: ['tasks', 'agent-launch', 'thread-history', 'web-search-with-citations', 'vexora-link-unfurls'],
  requireExplicitApprovalFor: ['task-create', 'task-update', 'start-work', 'launch-agent'],
  agentSurfaces: ['AgentCoreR2', 'AgentCoreR3'],
  agentMethods: [
    'AgentCoreR2.registerHandoffToolR2',
    'AgentCoreR2.invokeHandoffToolR2',
    'AgentCoreR3.fanOutSubagentsR3',
  ],
  searchSurface: 'SearchCoreR13.runParallelMultiQuerySearchR13',
  citationSurface: 'SearchCoreR13.buildWebSearchSourceAnnotationsR13',
  unfurlSurface: 'ChatCoreR9.unfurlPastedChatLinkR9',
  cardSurface: 'ChatCoreR9.buildOpenGraphTypeCardR9',
  credentialsStayInWorker: true,
  botIgnoresOwnMessages: true,
}

/** One message of Slack, whose signature the server has checked. */
export const handleSlackBotEventR19: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const { event } = input
  if (!isRecord(event)) return invalid('A Slack event is required.')
  if (input.verifiedWebhook !== true) return missing('Slack webhook signature verification is not connected.')
  const self = id(input.botUserId, 120)
  const user = id(event.user, 120)
  // An event without a usable user is ignored as well. Skipping whatever carries a bot_id keeps
  // bots from answering one another in a loop.
  if (!user || user === self || event.bot_id) return ready('ignored-own-message', { ignored: true })
  const eventId = id(event.event_id || input.eventId)
  const channel = id(event.channel, 120)
  // A message outside a thread has no thread_ts, so its own ts stands in as the thread.
  const thread = id(event.thread_ts || event.ts, 120)
  const message = text(event.text, 6000)
  if (!eventId || !channel || !message) return invalid('The event is missing its id, channel or message.')
  const mention = `<@${self}>`
  // Without a bot id the mention would read "<@>", so the text is searched only when self is
  // known; otherwise the caller's mentioned flag alone decides.
  const isMeant = (self && message.includes(mention)) || input.mentioned === true
  if (!isMeant) return ready('not-mentioned', { ignored: true })
  const said = self ? message.replace(mention, '').trim() : message
  const [, name] = /^!(mute|unmute|stop)(?!\S)/i.exec(said) ?? []
  if (name) {
    const [adapter, more, absent] = commands[name.toLowerCase() as keyof typeof commands]
    return call(adapters, adapter, { channel, thread, ...more, sourceEventId: eventId }, absent)
  }
  if (!adapterOf(adapters, 'processSlackBotMessage')) {
    return missing('The Slack webhook and bot adapter are not verified yet.')
  }
  // A bare mention leaves said empty; the whole message then goes out, so the adapter still gets a
  // text.
  const payload = { eventId, channel, thread, user, text: said || message, ...bot }
  return call(adapters, 'processSlackBotMessage', payload, 'The Slack bot adapter is not connected.')
}
