import type { BuildJob } from '#builder/job/job-record'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'

/** Chats whose build this page runs or changes at the moment. */
const activeBuilds = new Set<string>()

export function isBuilding({ id }: Chat): boolean {
  return activeBuilds.has(id)
}

/** The user has said yes, and no run has come to it yet. */
export function waitsToBegin({ status, authorised20, manifest = [], runToken83, stop }: BuildJob): boolean {
  return status === 'idle' && authorised20 === true && manifest.length > 0 && !runToken83 && !stop
}

/** It is being built, or is about to be: its code may still have to be loaded. */
export function isAtWork(chat: Chat): boolean {
  const { buildJob: job } = chat
  return isBuilding(chat) || isInFlightJobStatus1(job?.status) || (job != null && waitsToBegin(job))
}

/** A run that has its lock and no other state yet. */
const beginsMs = 120_000

/** Another chat than the named one builds at the moment, or was cut off while it did. */
export function anyBuildRunning144(except = ''): boolean {
  return Object.values(state.chats).some((chat) => {
    if (chat.id === except || !chat.buildJob) return false
    const { status, runToken83 = 0, runStartedAt144 = 0 } = chat.buildJob
    const isBeginning = status === 'idle' && runToken83 > 0 && Date.now() - runStartedAt144 < beginsMs
    return isBuilding(chat) || isInFlightJobStatus1(status) || isBeginning
  })
}

/**
 * Lets one piece of work at a time change the build of a chat: a run, an undo, an update. Null where another is at it,
 * also in another window. Whoever has it calls the answer at the end, whatever has happened.
 */
export async function takeBuild(chatId: string): Promise<(() => void) | null> {
  if (activeBuilds.has(chatId)) return null
  activeBuilds.add(chatId)
  const release = await alone(`vexora-build-${chatId}`).catch(() => null)
  if (!release) {
    activeBuilds.delete(chatId)
    return null
  }
  return () => {
    activeBuilds.delete(chatId)
    release()
  }
}

/** Pages that came by plain http have no locks, and then each window has only its own word. */
function alone(name: string): Promise<(() => void) | null> {
  if (!navigator.locks) return Promise.resolve(() => undefined)
  return new Promise((taken, failed) => {
    const held = navigator.locks.request(
      name,
      { ifAvailable: true },
      (lock) => lock && new Promise<void>((release) => taken(release)),
    )
    held.then(() => taken(null), failed)
  })
}
