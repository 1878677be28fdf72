import { connect, disconnect, heldTabs, hold, leaveNow, letGo, setPaused } from './leave'

const byId = (id: string) => document.getElementById(id)!
const isOurs = (url = '') => /^http:\/\/(?:localhost|127\.0\.0\.1)(?::\d+)?\//.test(url)

async function tabInFront(): Promise<chrome.tabs.Tab | undefined> {
  const [tab] = await chrome.tabs.query({ active: true, lastFocusedWindow: true })
  return tab
}

async function paint(): Promise<void> {
  const leave = await leaveNow()
  const { origin, paused, held, asker } = leave
  const front = await tabInFront()
  const candidate = isOurs(front?.url) ? new URL(front!.url!).origin : asker
  const isHeld = front?.id !== undefined && front.id in held
  const canHold = Boolean(origin) && !isHeld && /^https?:/.test(front?.url ?? '') && !isOurs(front?.url)
  byId('state').textContent = !origin ? 'Not connected' : paused ? 'Paused' : 'Connected'
  byId('about').textContent = origin
    ? `${origin} may use the tabs below, and those that it opens itself. All others stay out of its reach.`
    : candidate
      ? `${candidate} would like to work in this Chrome. Connect it only if that is your Vexora.`
      : 'Open Vexora in this Chrome, then come back here.'
  const show = (id: string, isShown: boolean) => {
    byId(id).hidden = !isShown
  }
  show('connect', !origin && Boolean(candidate))
  show('hold', canHold)
  show('pause', Boolean(origin) && !paused)
  show('resume', Boolean(origin) && paused)
  show('disconnect', Boolean(origin))
  byId('connect').onclick = press(() => connect(candidate!))
  byId('hold').onclick = press(() => hold(front!.id!))
  const tabs = await heldTabs(leave)
  byId('tabs').replaceChildren(
    ...tabs.map((tab) => {
      const [row, name, button] = [
        document.createElement('li'),
        document.createElement('span'),
        document.createElement('button'),
      ]
      name.textContent = tab.title || tab.url || 'Tab'
      button.textContent = 'Let go'
      button.onclick = press(() => letGo([tab.id!]))
      row.append(name, button)
      return row
    }),
  )
}

const press = (work: () => Promise<void>) => () => void work().then(paint)

byId('pause').onclick = press(() => setPaused(true))
byId('resume').onclick = press(() => setPaused(false))
byId('disconnect').onclick = press(disconnect)
byId('id').textContent = chrome.runtime.id
void paint()
