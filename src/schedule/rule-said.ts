/*
 * Turns a wish such as “post this when a job fails” into a hook that is kept for later events.
 * `act` reads the event and the message from what was found, adds the hook, offers to undo it and
 * answers in words chosen by the user's last message.
 */
import type { Chat } from '#core/records'
import { offerUndo } from '#kit/undo'
import { appNames } from '#rules/app-names'
import { cut } from '#rules/text'
import { scheduleSays } from '#schedule/says'
import { addHook147, type HookEvent, removeHook147 } from '#schedule/when-then-rules'
import { says } from '#wishes/said'
import { bareThing } from '#wishes/things'
import type { Wish } from '#wishes/wish'

/**
 * The first match wins, so “a build failed” is `job.failed`. Builds have no row, as `act` falls
 * back to them.
 */
const others: readonly [words: RegExp, event: HookEvent][] = [
  [/fail/i, 'job.failed'],
  [/miss/i, 'task.missed'],
  [/chang/i, 'watch.changed'],
]

/** "When a website is done" comes at no time of the day. */
export const isOfBuild = (when: string): boolean =>
  (says(when, 'app', 'build') || /\bbuild/i.test(when)) && (says(when, 'done') || /finish|done|ready/i.test(when))

/** What happens may have something posted in its chat each time. */
export const rule: Wish = {
  name: 'rule',
  told: {
    event: 'what happens: a build is done, a background job fails, a watched page changes or a reminder is missed',
    what: 'what is to be posted each time',
  },
  keeps: 'deeds',
  offer: 'Do it each time',
  isOwnAnswer: true,
  act({ event: when = '', what = '' }, chat: Chat) {
    const said = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
    const words = scheduleSays(said)
    // Words in quotes are posted without what surrounds them: `post "Ship it" here` gives “Ship
    // it”.
    const [, quoted] = /["“„«]\s*([^"“”„«»]+?)\s*["“”»]/.exec(what) ?? []
    const message = quoted ?? bareThing(what)
    const event = others.find(([one]) => one.test(when))?.[1] ?? 'build.finished'
    // Only the name is cut to 80; the message stays whole.
    const hook = addHook147({ name: cut(message, 80), event, message })
    if (!hook) return words('rule.which')
    // `build.finished` is told as “build”.
    const line = words('rule.set', { text: message, event: event.split('.')[0]! })
    offerUndo(line, () => removeHook147(hook.id!), { said })
    return `${line} ${words('rule.place', { place: appNames.reminders })}`
  },
}
