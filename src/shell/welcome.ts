/*
 * Fills the work block of the first screen with recent projects and a way to the goals. The block
 * and its chip show only in work mode and while the open chat isn't for pictures; otherwise both
 * are hidden and nothing is drawn. Each call draws the contents anew, while the presses are wired
 * once.
 */
import { isForPictures } from '#chats/chat'
import { openProject } from '#chats/lists/projects'
import { openChat, session, state } from '#core/state'
import { html } from '#kit/markup'
import { byId, onPress } from '#kit/page'
import { renew } from '#kit/renew'
import { activeGoals } from '#memory/goals/active-goals'
import { openTab105 } from '#shell/sections'

/**
 * The listener sits on the block and not on its rows, so it outlasts a redraw. Wiring it each time
 * would open a project several times for one press.
 */
let wired = false

/** What the first screen offers besides the composer: for tasks, the way back to what is being worked on. */
export function syncWelcomeMode184(): void {
  const block = byId('welcomeWork184')
  const working = session.appMode === 'work' && !isForPictures(openChat())
  byId('workModeChip187').classList.toggle('hidden', !working)
  block.classList.toggle('hidden', !working)
  if (!working) return
  if (!wired) {
    wired = true
    onPress(block, {
      'data-open-project': openProject,
      'data-open-goals': () => openTab105('goals'),
    })
  }
  renew(block, html`<h3 class="section-head">Recent projects</h3>${projects()}${goals()}`)
}

function projects() {
  const named = Object.values(state.projects).filter(({ id, name }) => id && name)
  if (named.length === 0) return html`<p class="empty">No projects yet.</p>`
  // Takes the last five in the order of the record and turns them round: of seven, the seventh
  // comes first and the third last.
  const latest = named.slice(-5).reverse()
  return latest.map(
    ({ id, name }) => html`<button type="button" class="row" data-open-project="${id}">${name}</button>`,
  )
}

function goals() {
  const count = activeGoals()
  const text = `${count} active ${count === 1 ? 'goal' : 'goals'} — open Goals`
  return html`<button type="button" class="row" data-open-goals>${text}</button>`
}
