import type { Chat } from '#core/records'
import { parseModelJson } from '#rules/answers/replies'
import { recordOf } from '#rules/record'
import { vaultModelWaitForChat87 } from '#vault/pending'
import { changeAskedOf, ordersChange, toChange } from '#vault/writes/meant'
import { saysNo, saysYes } from '#wishes/answers'
import type { Wish } from '#wishes/wish'

/** The answer to the question whether a model is to be added. */
function answerIn(text: string, chat?: Chat): 'yes' | 'no' | null {
  if (!chat || !vaultModelWaitForChat87(chat.id)) return null
  return saysYes(text) ? 'yes' : saysNo(text) ? 'no' : null
}

/** `github | addComment | {"number": 12}`, also where a model leaves out the bars. */
const change = /^\s*([\w-]+)[\s|:.]+(\w+)[\s|]*([\s\S]*)$/

/** "use | my model nova-5 | from Groq", also where a model leaves out the bars. */
const modelSaid =
  /^\s*(?:\w+(?:\s+|$))?(?:(?:my|mein|mi)\s+)?(?:(?:model|modell|modelo)\s+)?(.*?)(?:\s+(?:from|von|de)\s+(?:(?:from|von|de)\s+)?(\S.*?))?\s*$/i

export const wishes: Wish[] = [
  {
    name: 'service',
    told: { service: 'service', op: 'one of its operations', values: 'what it takes, as JSON' },
    isNear: (chat, message) => toChange(message, chat).length > 0,
    // "It's in lakes" answers what was asked about a change.
    isOrdered: (message, chat) => ordersChange(message) || Boolean(chat && changeAskedOf(chat)),
    async hint(message, chat) {
      const { whatCanChange } = await import('#vault/writes/told')
      return `Its operations, where a star marks what is needed:\n${whatCanChange(message, chat)}`
    },
    order({ service = '', op = '', values = '' }) {
      const [, id, name, given = ''] = change.exec([service, op, values].join(' ')) ?? []
      return { intent: 'connector_write', write: { service: id, op: name, args: recordOf(parseModelJson(given)) } }
    },
  },
  {
    name: 'model',
    told: { way: 'use or remove', model: 'name of a language model', service: 'who offers it, if that was said' },
    signs: ['engine'],
    sure: ['*'],
    isSure: (_, clause, chat) => answerIn(clause, chat) !== null,
    order({ way = '', model = '', service = '' }, clause, chat) {
      const vaultModelAnswer87 = answerIn(clause, chat)
      if (vaultModelAnswer87) return { intent: 'chat', vaultModelAnswer87 }
      const [, named = '', from = ''] = modelSaid.exec([way, model, service && `from ${service}`].join(' ')) ?? []
      const action = /remov|delet/i.test(way) ? 'remove' : 'use'
      return { intent: 'chat', modelAsk87: { action, model: named || null, service: from || null } }
    },
  },
]
