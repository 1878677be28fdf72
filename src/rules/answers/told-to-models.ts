/*
 * Builds the texts that tell a model the time, its name, what the device can do and how to treat a
 * tagged message. `timeLine` gets its date and time from `clockTexts`, and `nowLine` puts the
 * identity below it; `jobHeaderBlock` formats a time of its own, with the day before the month. A
 * zone that Intl refuses doesn't stop a prompt: both ways then fall back to a text in UTC.
 */
import { cut, safely } from '#rules/text'
import { DEFAULT_ZONE } from '#rules/time/calendar'
import { remembered } from '#rules/worked-out-once'

/** How every model is told to call the user. */
const ADDRESS = 'by name'

/** Goes with every model call, so that no answer about today comes from what the model once learnt. */
export function timeLine(now: number, zone: string, setsReminders = true): string {
  // The date is never empty, but the time is for a zone that Intl doesn't know. The filter then
  // drops it, which leaves "(Mars/Olympus)" without a stray comma.
  const { date, time } = clockTexts(now, zone)
  const place = [zone || DEFAULT_ZONE, time].filter(Boolean).join(', ')
  return `Today is ${date} (${place}). Use this date and time for any question about today, dates, days or times — never answer from training data.${setsReminders ? ' Use it to calculate exact times for reminders.' : ''}`
}

/** The date with its weekday, and the time with its zone. */
export function clockTexts(now: number, zone: string): { date: string; time: string } {
  // Formats one piece, or gives an empty string if Intl throws on the zone or the time. With
  // `part` only that kind of piece is kept: the zone's formatter also writes a date, and only its
  // "EDT" is wanted.
  const shown = (form: 'date' | 'time' | 'zone', part?: Intl.DateTimeFormatPartTypes) =>
    safely(() => {
      const parts = clockForms(zone || DEFAULT_ZONE)[form].formatToParts(now)
      return parts.map(({ type, value }) => (!part || type === part ? value : '')).join('')
    }, '')
  // The UTC day may differ from the day in the zone that was asked for, but it needs no zone at
  // all.
  const date = shown('date') || utcDay(now)
  return { date, time: [shown('time'), shown('zone', 'timeZoneName')].filter(Boolean).join(' ') }
}

/** Making them takes a phone longer than all the rest of a prompt. */
const clockForms = remembered((timeZone) => ({
  date: new Intl.DateTimeFormat('en-US', { weekday: 'long', month: 'long', day: 'numeric', year: 'numeric', timeZone }),
  time: new Intl.DateTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23', timeZone }),
  zone: new Intl.DateTimeFormat('en-US', { timeZoneName: 'short', timeZone }),
}))

/**
 * An invalid time such as NaN makes `toISOString` throw, which ends in "unknown date".
 */
function utcDay(now: number): string {
  return safely(() => new Date(now).toISOString().slice(0, 10), 'unknown date')
}

export function nowLine(now: number, zone: string, setsReminders = true): string {
  // The time stays on the first line and the identity on the second; `timeLine` itself holds no
  // line break.
  return `${timeLine(now, zone, setsReminders)}\n[IDENTITY] You are Vexora. Call the user ${ADDRESS}, or the ordinary respectful form for a superior in the language you are currently speaking. Never an archaic or aristocratic form, and never the form from a different language.`
}

/**
 * A flag left out counts as false, so the model is told that the device lacks the thing.
 */
export interface Surroundings {
  hasBrowser?: boolean
  hasTerminal?: boolean
  hasVoice?: boolean
}

/** Facts about this device, so that a model neither promises nor refuses what it should not. */
export function describeCapabilities(here: Surroundings): string {
  return [
    'You are Vexora.',
    here?.hasBrowser
      ? 'You can open and drive a live browser in Work mode; in Chat mode you can read pages but never open the browser.'
      : 'No live browser is available in this environment, so browser opens are not possible here.',
    here?.hasTerminal
      ? 'You can run terminal commands on the connected sandbox when the user asks.'
      : 'No terminal is connected in this environment.',
    `Voice input and read-aloud are ${here?.hasVoice ? 'available' : 'not available'} on this device.`,
    "You cannot act on the user's computer, send messages, sign in or buy anything. If the task needs that, do everything else and say what the user has to do.",
    'You never invent a URL or a file path. If you do not know it, say so or find it first.',
  ]
    .map((line) => cut(line, 150))
    .join('\n')
}

/** Stands at the head of every call that plans, writes or reviews an app's files. */
export function jobHeaderBlock(now: number, zone: string, language: string): string {
  // Intl throws on an unknown or empty zone, and the ISO text takes its place, such as
  // 2026-06-10T22:05:00.000Z. Unlike `clockTexts`, this puts no default zone in for an empty one.
  // "h23" makes midnight 00 and not 24.
  const time = safely(
    () =>
      new Intl.DateTimeFormat('en-GB', {
        timeZone: zone,
        weekday: 'long',
        day: '2-digit',
        month: 'long',
        year: 'numeric',
        hour: '2-digit',
        minute: '2-digit',
        hourCycle: 'h23',
      }).format(now),
    new Date(now).toISOString(),
  )
  return [
    '[YOUR ROLE: builder] Build exactly what the user asked, from their own words.',
    '[BUDGET] One file per call; each call is time-boxed. Pace the work to fit; you will be told when a call fails.',
    `[NOW] ${time} (${zone}, the user’s local time).`,
    `[USER] Call the user ${ADDRESS}.`,
    `[LANGUAGE] The user writes in ${language || 'en'}; reply and write code comments in that language unless the task says otherwise.`,
  ].join('\n')
}

/**
 * A Map finds only what was put in: on a plain object, a tag called "constructor" would find the
 * inherited function and miss the general rule. Tags must match exactly, capitals included.
 */
const tagRules = new Map([
  [
    'TOOL_STARTING',
    'Say the one short sentence it asks for and nothing else; do not repeat it when the result arrives.',
  ],
  ['FOLDER_UPLOADED', 'One short sentence, then ask what to change.'],
  [
    'DEV_AGENT_DONE',
    'One or two sentences, without reading paths aloud. Later questions about that work go to the agent status, never a guess.',
  ],
])

export function taggedMessageRule(tag: string): string {
  return tagRules.get(tag) ?? 'One short sentence; never read the tag aloud.'
}
