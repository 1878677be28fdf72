import { ANDROID_APP } from '#core/config'
import { late } from '#core/late'
import { shows } from '#core/shows'
import { state } from '#core/state'
import { closeLayers, raise } from '#kit/layers'
import { byId } from '#kit/page'
import { cut } from '#rules/text'
import { canInstall, promptInstall93 } from '#shell/install'

const longestGoal = 48

let lower: (() => void) | undefined

export function wireGetApp(): void {
  const overlay = byId('getAppModal175')
  overlay.addEventListener('click', ({ target }) => target === overlay && close())
  byId('getAppClose175').addEventListener('click', close)
  byId('getAppBtn175').addEventListener('click', getAppAction175)
  shows(showWay)
  showWay()
}

/** No way leads to an app that nobody can have: the server may keep no package, and the browser install no pages. */
function showWay(): void {
  document.querySelector<HTMLElement>('[data-rail173="getapp"]')!.hidden = !(ANDROID_APP || canInstall())
}

export function openGetAppModal175(): void {
  closeLayers()
  late.closeSettings76?.()
  const goal = state.goals104.list.find(({ status, parentId }) => status === 'active' && !parentId)
  byId('getAppGoal175').textContent = cut(goal?.title ?? '', longestGoal) || 'Your goals, on the go.'
  say('')
  const link = byId<HTMLAnchorElement>('getAppApkLink175')
  link.href = ANDROID_APP
  link.hidden = !ANDROID_APP
  const overlay = byId('getAppModal175')
  overlay.classList.remove('hidden')
  lower ??= raise(overlay, { close, focus: byId('getAppBtn175') })
}

function close(): void {
  byId('getAppModal175').classList.add('hidden')
  lower?.()
  lower = undefined
}

/** From the browser where it offers that, else as a package from this site. */
function getAppAction175(): void {
  if (canInstall()) {
    void promptInstall93()
    close()
    return
  }
  // Only a window that could reach this page is told from one that was blocked.
  const opened = window.open(byId<HTMLAnchorElement>('getAppApkLink175').href, '_blank')
  if (opened) opened.opener = null
  say(
    opened
      ? 'Your download should have started in a new tab — if it didn’t, use the link below.'
      : 'The download was blocked — use the link below.',
  )
}

function say(words: string): void {
  const line = byId('getAppState175')
  line.textContent = words
  line.classList.toggle('hidden', !words)
}
