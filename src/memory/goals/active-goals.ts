import { state } from '#core/state'

/** Their steps aren't counted. */
export function activeGoals(): number {
  return state.goals104.list.filter(({ status, parentId }) => status === 'active' && !parentId).length
}
