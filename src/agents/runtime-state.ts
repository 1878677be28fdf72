import type { Doorbell, Interrupt } from '#agents/runtime/doorbell'
import type { BuildInbox } from '#agents/runtime/inbox'
import type { ParkedSteps } from '#agents/runtime/jobs'
import type { PlanMode } from '#agents/runtime/plan-mode'
import type { StopScope } from '#agents/runtime/stop-scope'
import type { Chat } from '#core/records'

/** What comes in while a chat builds, and who lets it in. */
export interface ChatFlow {
  interrupt: Interrupt
  inbox: BuildInbox
  bell: Doorbell
  /** From the start of a run to its end. */
  buildBusy: boolean
  /** There once a step was put aside. */
  parked?: ParkedSteps
  /** The messages that a closed page has left behind are back. */
  inboxRehydrated132?: Promise<unknown>
}

// What ties the agents' runtime to the chats, by their ids, for as long as the page lives: a plan that was shown before a
// reload holds up nothing. The first screen has it too, so that what makes these objects is loaded elsewhere.

export const r6Flow20: Map<string, ChatFlow> = new Map()
/** Those of the builds that run. */
export const r6StopScopes20: Map<string, StopScope> = new Map()
export const r6PlanModes20: Map<string, PlanMode> = new Map()
/** For the model, as long as plan mode is on. */
export const r6PlanReminder20: Map<string, string> = new Map()
/** For the model as well: that plan mode has been left is told once. */
export const r6PlanLeft20: Map<string, string> = new Map()
/** What a skill does and takes, by its name. */
export const r6SkillDocs20: Map<string, string> = new Map()

/** What the model is told of the chat's plan mode, and whether once is enough. */
export function r6PlanText20({ id }: Chat): { text: string; once: boolean } | null {
  const reminder = r6PlanReminder20.get(id)
  const text = reminder ?? r6PlanLeft20.get(id)
  return text === undefined ? null : { text, once: reminder === undefined }
}

/** Its answer has come. */
export function forgetPlanLeft20({ id }: Chat): void {
  r6PlanLeft20.delete(id)
}
