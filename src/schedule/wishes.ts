import { late } from '#core/late'
import type { RuleArguments } from '#rules/time/schedule'
import { reminderThere } from '#schedule/change-wishes'
import { routine } from '#schedule/routine-wishes'
import { rule } from '#schedule/rule-said'
import { newReminder } from '#schedule/set-wishes'
import { watch } from '#schedule/watch-wishes'
import { says } from '#wishes/said'
import type { Wish } from '#wishes/wish'

declare module '#core/records' {
  interface Message {
    /** The reminder that an answer speaks of, by its id on this device. */
    reminderId?: string
    /** It was only listed there: "no, every day" puts nothing right that was just set. */
    isListed?: true
    /** What is planned for a day or more was shown: "and Thursday?" asks for the next. */
    listsDay?: true
    /** It says on which days it doesn't come. */
    isSkip?: true
    /** By how many minutes it was put off just now. */
    putOffBy?: number
    /** An answer that asks when to remind of this, and one that asks what to remind of then. */
    untimed?: string
    /** How often it is to come, as the user has put it: "twice a day". */
    untimedEach?: string
    untold?: RuleArguments
    /** An answer that asks for the page to watch, with the order that named none. */
    watchedNowhere?: string
  }
}

const background: Wish = {
  name: 'background',
  brief: '',
  told: { question: 'what is to be answered or found out while the user is away' },
  signs: ['away'],
  isThere: () => late.askInBackground !== undefined,
  isMeant: (_, message) => says(message, 'away'),
  isOwnAnswer: true,
  act: async ({ question = '' }, chat) => (await late.askInBackground?.(question, chat)) ?? true,
}

export const wishes: Wish[] = [background, reminderThere, newReminder, routine, rule, watch]
