import { textOf } from '#rules/text'

/** Tools that change files, as models call them. */
const changing = new Set('write_file edit_file delete_file patch_file create_file apply_patch write edit'.split(' '))

const entering =
  'You are in Plan mode: discuss the plan in the conversation. Do not create or update files outside the plan directory. If asked to implement, say to switch out of Plan mode first.'
const leaving = 'You have left Plan mode. File changes are allowed again.'

export type PlanVerdict = { allowed: true } | { allowed: false; reason: 'plan-mode-block'; message: string }

export interface PlanMode {
  readonly state: { active: boolean; planDir: string; enteredAt: number | null }
  /** The reminder is for the model. */
  enter(planDir?: string): { entered: true; planDir: string; reminder: string }
  leave(): { left: true; reminder: string }
  /** To be held to, not to be weighed: whoever runs the tool refuses the call. */
  guard(tool: string, path?: string): PlanVerdict
}

/** While a plan is discussed, no file changes but those of the plan. */
export function createPlanMode(): PlanMode {
  const state: PlanMode['state'] = { active: false, planDir: '', enteredAt: null }
  return {
    state,
    enter(folder) {
      const planDir = textOf(folder).replace(/\/+$/, '') || 'plan'
      Object.assign(state, { active: true, planDir, enteredAt: Date.now() })
      return { entered: true, planDir, reminder: entering }
    },
    leave() {
      Object.assign(state, { active: false, planDir: '' })
      return { left: true, reminder: leaving }
    },
    guard(tool, given) {
      const { active, planDir } = state
      const path = textOf(given)
      if (!active || !changing.has(tool) || isInside(path.replace(/^\.\//, ''), planDir)) return { allowed: true }
      const message = `Plan mode is on: file changes are only allowed inside ${planDir} — ${path} is outside it.`
      return { allowed: false, reason: 'plan-mode-block', message }
    },
  }
}

/** "plan/../index.html" begins with the folder and leads out of it. */
function isInside(path: string, folder: string): boolean {
  return (path === folder || path.startsWith(`${folder}/`)) && !path.split(/[/\\]/).includes('..')
}
