import type { Generation } from '#core/generation'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'

/** Each chat's live turns, oldest first. An empty list is never kept. */
const turns = new Map<string, Generation[]>()

let quiet = new AbortController()
const waiting: (() => void)[] = []

/** Settles while no turn is running. The signal is aborted by the next one. */
export async function untilQuiet(): Promise<AbortSignal> {
  while (isAnyTurnRunning()) await new Promise<void>((wake) => waiting.push(wake))
  return quiet.signal
}

/** Aborted as soon as another turn begins, in whichever chat. */
export function untilNextTurn(): AbortSignal {
  return quiet.signal
}

/** A chat is busy exactly while this finds something. */
export function newestGeneration(chatId: string | null): Generation | null {
  return (chatId !== null && turns.get(chatId)?.at(-1)) || null
}

/** Since when "in ten minutes" and "tomorrow" count in the message that is being answered. */
export function timeOfAsking(chat?: Pick<Chat, 'id'>): number {
  return newestGeneration(chat?.id ?? null)?.writtenAt ?? Date.now()
}

export function isAnswering(chatId: string | null): boolean {
  return newestGeneration(chatId) !== null
}

export function isAnyTurnRunning(): boolean {
  return turns.size > 0
}

export function runningGenerations(): Generation[] {
  return [...turns.values()].flat()
}

export function genStart(chatId: string): Generation {
  const generation: Generation = {
    chatId,
    controller: new AbortController(),
    t0: Date.now(),
    stopped: false,
    recall: [],
    recallUsed: false,
  }
  turns.set(chatId, [...(turns.get(chatId) ?? []), generation])
  quiet.abort()
  quiet = new AbortController()
  repaint()
  return generation
}

/** Ends exactly this turn; doing so again changes nothing. */
export function genEnd81(generation: Generation): void {
  const { chatId } = generation
  const others = (turns.get(chatId) ?? []).filter((other) => other !== generation)
  if (others.length > 0) turns.set(chatId, others)
  else turns.delete(chatId)
  if (!isAnyTurnRunning()) for (const wake of waiting.splice(0)) wake()
  repaint()
}

/** Stops the newest turn of the chat; an older one runs on until it is stopped itself. */
export function genStop(chatId: string): void {
  const generation = newestGeneration(chatId)
  if (generation) stop(generation)
}

function stop(generation: Generation): void {
  generation.stopped = true
  generation.controller.abort()
  genEnd81(generation)
}

declare module '#core/generation' {
  interface Generation {
    /** Its conversation has been rewritten, so there is no place for what it has to say. */
    dropped?: true
  }
}

/** Ends this turn, and nothing of it lands. */
export function dropGeneration(generation: Generation): void {
  generation.dropped = true
  stop(generation)
}

/** Ends every turn of the chat, and nothing of them lands: the conversation is about to be another one. */
export function dropGenerations(chatId: string): void {
  for (const generation of turns.get(chatId) ?? []) dropGeneration(generation)
}

/** What ends a request: Stop of the turn it works for, or its time. */
export function genSignal(timeoutMs?: number, generation?: Generation | null): AbortSignal | undefined {
  const signals = [generation?.controller.signal, timeoutMs ? AbortSignal.timeout(timeoutMs) : undefined]
  const present = signals.filter((signal) => signal !== undefined)
  return present.length > 1 ? AbortSignal.any(present) : present[0]
}
