import { userZone } from '#core/zone'
import { isAble } from '#models/abilities'
import { timeIn } from '#rules/asks/reminder-asks'
import { ruleArgumentsOf } from '#rules/time/spoken-time'
import { bareThing } from '#wishes/things'
import type { Wish } from '#wishes/wish'

const spoken = (time = '', amount = '') => timeIn(time || (amount && `in ${amount}`))

export const wishes: Wish[] = [
  {
    name: 'reminder',
    told: { time: 'when, as “tomorrow 18:00” or “every month on the 1st 9:00”; or: show', what: 'what' },
    isCommon: true,
    isThere: () => isAble('reminders'),
    signs: ['remind', 'alarm'],
    sure: [
      'remind time what',
      'remind what time',
      'time remind what',
      'alarm time what?',
      'alarm amount what?',
      'time alarm',
      'time what remind',
    ],
    isWhole: ({ time, amount }) => spoken(time, amount) !== null,
    order({ time, amount, what }, clause) {
      if (time === 'show') return { intent: 'schedule_action', schedule105: { action: 'list' } }
      const when = spoken(time, amount) ?? timeIn(clause)
      const thing = bareThing(what)
      // Nobody gets up at seven in the evening.
      if (!thing && when?.said.clock) when.said.part ??= 9
      const args = when && ruleArgumentsOf(when, Date.now(), userZone())
      return {
        intent: 'schedule_reminder',
        schedule: { kind: 'say', text: thing || 'Timer', args: { ...args } },
        timeFromWords: true,
      }
    },
  },
]
