import type { Commands } from '#browser/workspace/commands'

export const COMMAND = 'vexora:browser-command'

/** What a control of the workspace asks for. Only what stands in the table of commands can be sent. */
export function command<Action extends keyof Commands>(
  action: Action,
  ...[fields]: Record<never, never> extends Commands[Action] ? [Commands[Action]?] : [Commands[Action]]
): void {
  document.dispatchEvent(new CustomEvent(COMMAND, { detail: { action, ...fields } }))
}
