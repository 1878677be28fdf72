/*
 * Holds the small helpers around a background task: its id and report name, texts for the model,
 * limits for an agent profile, a guard against repeated calls, and short lines for display. Clock,
 * random source and zone are passed in where needed, so the same input gives the same output. The
 * exception is the guard, which keeps its results in a map for as long as it lives. Reading an
 * activity or the provider settings happens inside safely, where a failure yields a fixed value.
 */
import { cut, oneLine, safely, textOf } from '#rules/text'
import { dayText, partsIn } from '#rules/time/calendar'

/** "t", month, day and six random hexadecimal digits, such as t0303a1b2c3. */
export function taskId(now: number, random: () => number, zone: string): string {
  // With random() from 0 up to but not including 1, each number lies between 0 and 255 and fits
  // two hexadecimal digits.
  const bytes = Array.from({ length: 3 }, () => Math.floor(random() * 256))
  // Dropping five characters from 2026-03-03 leaves 03-03, whose one hyphen then goes. The padding
  // keeps 10 as 0a; without it the id could be too short for shortTaskIdOk.
  return `t${localDay(now, zone).slice(5).replace('-', '')}${bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('')}`
}

export function shortTaskIdOk(id: string): boolean {
  // Looks at the shape alone, so t9999abcdef passes although there is no such day.
  return /^t\d{4}[0-9a-f]{6}$/.test(id)
}

export interface ReportedTask {
  id?: string
  title?: string
  startedAt?: number
}

export function reportFilename(task: ReportedTask, now: number, random: () => number, zone: string): string {
  // A run of other characters becomes a single hyphen, so one at either end is all there is to
  // strip. The cut comes last and may leave a hyphen at the end.
  const slug = (task.title ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 40)
  // A startedAt of 0 is kept as a real time, whereas an empty slug or id is replaced.
  return `${localDay(task.startedAt ?? now, zone)}-${slug || 'task'}-${task.id || taskId(now, random, zone)}.md`
}

/** Goes to a run whose time or rounds are spent. */
export function stopWriteUp(reason?: string): string {
  return `[STOP — ${reason || 'the time or round budget is spent'}] Do not call any more tools. Write the final result now from what you have, and say plainly what is unfinished.`
}

/** Goes into the next round, never into one that is under way. */
export function steerBlock(note: string): string {
  return `[UPDATE FROM THE USER, while you work]\n${note}`
}

/**
 * The order is the precedence: the first of these with any text gives the hint.
 */
const hintKeys = ['query', 'url', 'action', 'path', 'file_path']

/** What a tool call is about, in a few words. */
export function eventHint(args: ToolArguments): string {
  const hint = hintKeys.map((key) => textOf(args?.[key])).find((text) => text !== '') ?? ''
  // Folding into one line comes first, so the 120 characters are not spent on line breaks and
  // indentation.
  return cut(oneLine(hint), 120)
}

export interface AgentProfile {
  name: string
  minutes: number
  rounds: number
}

export type ProfileCheck<P> = { ok: true; profile: P & AgentProfile } | { ok: false; reason: 'bad profile name' }

/** A bad number never keeps a profile from loading; a bad name does. */
export function validateAgentProfile<P extends { name: string; minutes?: unknown; rounds?: unknown }>(
  profile: P,
): ProfileCheck<P> {
  // One letter and 1 to 31 more characters make names of 2 to 32. The optional chaining lets a
  // missing profile fail here like a bad name.
  if (typeof profile?.name !== 'string' || !/^[a-z][a-z0-9_-]{1,31}$/.test(profile.name))
    return { ok: false, reason: 'bad profile name' }
  const minutes = numberWithin(profile.minutes, 10, 720)
  const rounds = numberWithin(profile.rounds, 40, 1000)
  // The limits follow the spread so that they replace the raw values; other fields pass through
  // untouched.
  return { ok: true, profile: { ...profile, minutes, rounds } }
}

/**
 * Zero, NaN and values of other types become the usual number, and the rest is held between 1 and
 * most. For minutes, "25" gives 25, "abc" gives 10, -3 gives 1 and 5000 gives 720. Fractions are
 * kept.
 */
function numberWithin(value: unknown, usual: number, most: number): number {
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0
  return Math.min(most, Math.max(1, number || usual))
}

export type ToolArguments = Record<string, unknown> | null | undefined

export interface RepeatGuard<Result> {
  signature(tool: string, args: ToolArguments): string
  check(tool: string, args: ToolArguments): { repeat: true; cached: Result } | { repeat: false }
  record(tool: string, args: ToolArguments, result: Result): void
  /** Past so many tool rounds the caller puts `forceAnswerText` into the conversation. */
  maxRounds: number
  forceAnswerText: string
}

/** For one turn: the same call is answered from its first result and never runs again. */
export function repeatCallDedup<Result = unknown>(): RepeatGuard<Result> {
  const results = new Map<string, Result>()
  const signature: RepeatGuard<Result>['signature'] = (tool, args) => {
    // Sorting makes {a, b} and {b, a} the same call. It covers the top level; keys inside nested
    // objects count in the order they come. Null and an empty object share one signature.
    const sorted = Object.entries(args ?? {}).sort(([a], [b]) => (a < b ? -1 : 1))
    return `${tool}|${JSON.stringify(Object.fromEntries(sorted))}`
  }
  return {
    signature,
    check(tool, args) {
      const key = signature(tool, args)
      // Asks has and not the value, since undefined can be a recorded result.
      return results.has(key) ? { repeat: true, cached: results.get(key)! } : { repeat: false }
    },
    record(tool, args, result) {
      results.set(signature(tool, args), result)
    },
    maxRounds: 4,
    forceAnswerText: 'Do not call any more tools. Answer now, briefly, using what the tools already returned.',
  }
}

export interface Activity {
  at?: number
  text?: string
  summary?: string
  kind?: string
}

/** Such as "10 Jun, 14:30 — Learnt a fact". */
export function describeActivity(activity: Activity, zone: string): string {
  // Formatting throws on a time beyond the range of dates or an unknown zone, and the line then
  // falls back without a time.
  return safely(() => {
    const when = activity.at ? shortTime(activity.at, zone) : 'recently'
    return `${when} — ${activity.text || activity.summary || activity.kind || 'an activity'}`
  }, 'an activity')
}

export interface ProviderSettings {
  model?: string
  effort?: string
  voice?: string
  mode?: string
}

export interface ProviderSnapshot extends Required<ProviderSettings> {
  /** 0 when the settings could not be read. */
  at: number
}

export function providerConfigSnapshot(settings: ProviderSettings, now: number): ProviderSnapshot {
  // All fields are read in one go, so one that throws discards the others too, and no half-read
  // snapshot carries a time.
  return safely(
    () => ({
      model: textOf(settings.model),
      effort: textOf(settings.effort),
      voice: textOf(settings.voice),
      mode: textOf(settings.mode),
      at: now,
    }),
    { model: '', effort: '', voice: '', mode: '', at: 0 },
  )
}

function localDay(at: number, zone: string): string {
  return dayText(partsIn(at, zone))
}

function shortTime(at: number, zone: string): string {
  // The h23 cycle writes half past midnight as 00:30.
  return new Intl.DateTimeFormat('en-GB', {
    timeZone: zone,
    day: 'numeric',
    month: 'short',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  }).format(at)
}
