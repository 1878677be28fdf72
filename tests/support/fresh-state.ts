import { late } from '#core/late'
import { firstState, session, state } from '#core/state'
import { load } from '#core/storage'

/** What a first visit begins with: nothing saved, nothing running, no room built. For `beforeEach`. */
export function freshState(): void {
  Object.assign(state, firstState())
  Object.assign(session, { isTemporary: false, resetting76: false, appMode: 'chat' })
  for (const name of Object.keys(late)) delete late[name as keyof typeof late]
  load()
}
