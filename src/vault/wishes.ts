import type { Chat } from '#core/records'
import { vaultModelWaitForChat87 } from '#vault/pending'
import { saysNo, saysYes } from '#wishes/answers'
import type { Wish } from '#wishes/wish'

/** The answer to the question whether a model is to be added. */
function answerIn(text: string, chat?: Chat): 'yes' | 'no' | null {
  if (!chat || !vaultModelWaitForChat87(chat.id)) return null
  return saysYes(text) ? 'yes' : saysNo(text) ? 'no' : null
}

export const wishes: Wish[] = [
  {
    name: 'model',
    told: { way: 'use or remove', model: 'name of a language model', service: 'who offers it, if that was said' },
    signs: ['engine'],
    sure: ['*'],
    isSure: (_, clause, chat) => answerIn(clause, chat) !== null,
    order({ way = '', model = null, service = null }, clause, chat) {
      const vaultModelAnswer87 = answerIn(clause, chat)
      if (vaultModelAnswer87) return { intent: 'chat', vaultModelAnswer87 }
      return { intent: 'chat', modelAsk87: { action: /remov|delet/i.test(way) ? 'remove' : 'use', model, service } }
    },
  },
]
