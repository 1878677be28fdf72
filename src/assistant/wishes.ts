import { answeringNow } from '#assistant/chat-model'
import { isStillAsked, type Pending, vaultModelWaitForChat87 } from '#assistant/own-models/asked-question'
import { assistantSays } from '#assistant/says'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { settingNamed } from '#kit/settings-table'
import { escapePattern } from '#rules/phrases'
import { keyServices } from '#rules/wire/model-services'
import { saysNo, saysYes } from '#wishes/answers'
import { meansTold } from '#wishes/pointing'
import { folded, saidWithin, says } from '#wishes/said'
import type { Order, Wish } from '#wishes/wish'

function askedIn(chat?: Chat): Pending | null {
  const pending = chat ? vaultModelWaitForChat87(chat.id) : null
  return pending && isStillAsked(pending, chat!) ? pending : null
}

/** The answer to the question whether a model is to be added. */
function answerIn(text: string, chat?: Chat): 'yes' | 'no' | null {
  if (!askedIn(chat)) return null
  return saysYes(text) ? 'yes' : saysNo(text) ? 'no' : null
}

/** "Which exact model on Groq?" is answered with nothing but its name, such as "llama-3.3-70b". */
function namedIn(text: string, chat?: Chat): Order | null {
  const { yesMeans, service = '' } = askedIn(chat) ?? {}
  const [model] = /^(?=.*[a-z])(?=.*[\d/])[\w.:/-]{4,}$/i.exec(text.trim()) ?? []
  return yesMeans && model ? { intent: 'chat', modelAsk87: { action: 'use', model, service } } : null
}

/** "use | my model nova-5 | from Groq", also where a model leaves out the bars. */
const modelSaid =
  /^\s*(?:\w+(?:\s+|$))?(?:(?:my|mein|mi)\s+)?(?:(?:model|modell|modelo)\s+)?(.*?)\s*(?:(?<=\s)(?:from|von|de)\s+(?:(?:from|von|de)\s+)?(\S.*?))?\s*$/i

const services = keyServices.map(escapePattern).join('|')
/** "I have an OpenAI key", "mi clave de Groq" */
const keyOfService = new RegExp(
  `(?<!\\p{L})(?:(?:${services})[\\s-]*(?:的)?(?:keys?|schlüssel|密钥)|(?:clave|clé|clef|chiave|chave) (?:d[eaio]l{0,2}[ao]? )?(?:${services}))(?!\\p{L})`,
  'iu',
)

const removes = (way: string): boolean => /remov|delet/i.test(way)

/** "Use Coach here", where one of the user's agents is called Coach. */
const namesAgent = (message: string): boolean =>
  state.teamAgents129.some(({ name = '' }) => ` ${wordsOf(message)} `.includes(` ${wordsOf(name)} `))
const wordsOf = (text: string) => (folded(text).match(/[\p{L}\p{N}]+/gu) ?? []).join(' ')

export const wishes: Wish[] = [
  {
    name: 'rename',
    told: { name: 'new name that the user gives you' },
    signs: ['callsYou', 'callYou'],
    sure: ['callsYou name'],
    // "Change your name to something nicer" names none.
    // "Nova" alone would be Portuguese, and new.
    isSure: ({ name = '' }, clause) =>
      /^(?:\S+|\p{Lu}\S*(?: \p{Lu}\S*){1,2})$/u.test(name) &&
      saidWithin(name, clause).every(({ marks }) => marks.size === 0),
    isPossible: ({ name = '' }, message) => name !== '' && message.toLowerCase().includes(name.toLowerCase()),
    offer: 'Take that name',
    order: ({ name }) => ({ intent: 'rename_assistant', rename: { name } }),
  },
  {
    name: 'agent',
    told: {
      name: 'short name for a new agent of the user, or the one that is to answer here now',
      what: 'what a new one is to help with, or how it is to answer',
    },
    signs: ['make agent'],
    isNear: (_, message) => namesAgent(message),
    makes: () => true,
    isMeant: (_, message) => says(message, 'agent') || namesAgent(message),
    offer: 'Make the agent',
    isOwnAnswer: true,
    async act({ name = '', what = '' }, chat) {
      const { orderAgent, pickAgent } = await import('#agents/order-agent')
      const order = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
      const picked = says(order, 'make') ? null : pickAgent(chat, name)
      // "Ask Chef what to cook": it answers this very message.
      if (picked && what) {
        const now = `As the user has ordered, their agent “${picked}” answers in this chat from now on: that is you.`
        return {
          note: `[${now} Do what else the message wants. If it says how you are to answer, that holds in this chat alone: say so.]`,
        }
      }
      // "Make an agent out of that": whoever has written it would say there how it is to answer from then on.
      const made = picked || (what && !meansTold(what) && orderAgent(chat, name, what))
      const model = settingNamed('settings-models')?.value?.() ?? ''
      return assistantSays(chat)(made ? 'agent.made' : 'agent.none', { name: made || '', model })
    },
  },
  {
    name: 'model',
    told: {
      way: 'use, remove or list',
      model: 'name of a language model, if one is named',
      service: 'who offers it, if that was said',
    },
    // "Use my llama server at …"
    signs: ['engine', 'engine use', 'engine put', 'engine take', 'engine connect', 'device use'],
    sure: ['*'],
    isNear: (chat, message) => askedIn(chat) !== null || keyOfService.test(message),
    // For "What model are you?"
    hint: async (_, chat) => (chat ? `The model that answers in this chat now: ${await answeringNow(chat)}.` : ''),
    asks: true,
    offer: ({ way = '' }) => (removes(way) ? 'Remove the model' : 'Use the model'),
    needsNoOrder: () => true,
    isSure: (_, clause, chat) => answerIn(clause, chat) !== null || namedIn(clause, chat) !== null,
    order({ way = '', model = '', service = '' }, clause, chat) {
      const vaultModelAnswer87 = answerIn(clause, chat)
      if (vaultModelAnswer87) return { intent: 'chat', vaultModelAnswer87 }
      const answer = namedIn(clause, chat)
      if (answer) return answer
      const [, named = '', from = ''] = modelSaid.exec([way, model, service && `from ${service}`].join(' ')) ?? []
      const action = removes(way) ? 'remove' : 'use'
      return { intent: 'chat', modelAsk87: { action, model: named || null, service: from || null } }
    },
  },
]
