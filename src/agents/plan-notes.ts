import type { Chat } from '#core/records'

export interface PlanNote {
  text: string
  /** That plan mode has been left is told once. */
  once: boolean
}

/** What models are told of the plan mode, by chat. After a reload it is off everywhere. */
export const planNotes: Map<string, PlanNote> = new Map()

export function r6PlanText20(chat: Chat): PlanNote | null {
  return planNotes.get(chat.id) ?? null
}

/** Its answer has come. */
export function forgetPlanLeft20(chat: Chat): void {
  if (planNotes.get(chat.id)?.once) planNotes.delete(chat.id)
}
