import { logOrder } from '#memory/log-words'
import { amountsIn } from '#rules/records/amounts'
import { begunLarge } from '#rules/text'
import { bareThing, thingsIn } from '#wishes/things'
import type { Wish } from '#wishes/wish'

export const wishes: Wish[] = [
  {
    name: 'list',
    told: { list: 'name of the list', way: 'add, remove or show', what: 'things' },
    isCommon: true,
    signs: ['list', 'list put', 'list take', 'list show'],
    sure: [
      'put what onto list!',
      'what onto list! put',
      '把 what onto list!',
      'list : what',
      'take what off list!',
      'show list!',
    ],
    order({ list = '', what }) {
      const text = thingsIn(what)
        .map((thing) => `- ${thing}`)
        .join('\n')
      const note = begunLarge(list) || 'Shopping list'
      return { intent: 'note_action', note105: text ? { action: 'create', note, text } : { action: 'read', note } }
    },
  },
  {
    name: 'note',
    told: { what: 'text' },
    isCommon: true,
    signs: ['keep', 'notes'],
    sure: ['keep what'],
    order: ({ what }) => ({ intent: 'note_action', note105: { action: 'create', text: bareThing(what) } }),
  },
  {
    name: 'log',
    told: { what: 'what was done or spent today, with its number; or what to add up' },
    isCommon: true,
    signs: ['count', 'count amount', 'keep amount', 'amount did', 'asks did when', 'asks did time'],
    sure: ['count did? amount what?', 'did? amount what? count', 'did amount count'],
    isWhole: (_, clause) => logOrder(clause) !== null,
    order: ({ what }, clause) => ({
      intent: 'log_action',
      life98: { action: amountsIn(clause).length > 0 ? 'log' : 'sum', ...(what !== clause && { what }) },
    }),
  },
  {
    name: 'remember',
    told: { what: 'a lasting fact' },
    isCommon: true,
    signs: ['know'],
    sure: ['know what'],
    order: ({ what }) => ({ intent: 'chat', memory: { action: 'remember', what: bareThing(what) } }),
  },
  {
    name: 'forget',
    told: { what: 'what to forget of the user' },
    isCommon: true,
    signs: ['drop'],
    order: ({ what = '' }) => ({ intent: 'chat', memory: { action: 'forget', what } }),
  },
]
