import { icon } from '#kit/icons'
import { html, paint } from '#kit/markup'
import { byId, findId } from '#kit/page'

export interface Banner {
  id: string
  text: string
  /** Something is wrong, and is said at once to those who can't see it. */
  warning?: boolean
  buttons?: {
    label: string
    /** A class of its own, by which others find it. */
    name?: string
    press(): unknown
  }[]
  /** Without it the banner stays until its matter is settled. */
  dismissible?: boolean
  /** What can wait takes turns: only the first of them is shown, and none beside a warning. */
  turn?: (typeof turns)[number]
}

/**
 * One's own chats come first: whoever starts without them takes them for lost, and a tap settles it. Those that may be somebody
 * else's matter less than a model, without which nothing is answered.
 */
const turns = ['backup', 'model', 'lost', 'update'] as const

/** Stands above the chat until it is hidden again. Shown once more, it takes the place of the one with its id. */
export function showBanner({ id, text, warning, buttons = [], dismissible, turn }: Banner): void {
  const banner = findId(id) ?? document.createElement('div')
  banner.id = id
  banner.className = warning ? 'banner warning' : 'banner'
  banner.setAttribute('role', warning ? 'alert' : 'status')
  paint(
    banner,
    html`<p>${text}</p>
      ${buttons.map(({ label, name }) => html`<button type="button" class="button ${name}">${label}</button>`)}
      ${dismissible && html`<button type="button" class="icon-button" aria-label="Dismiss">${icon('close')}</button>`}`,
  )
  const controls = banner.querySelectorAll('button')
  for (const [place, { press }] of buttons.entries()) controls[place]!.addEventListener('click', () => void press())
  if (dismissible) controls[buttons.length]!.addEventListener('click', () => hideBanner(id))
  if (banner.isConnected) return
  const place = turn ? turns.indexOf(turn) : -1
  if (turn) banner.dataset.turn = String(place)
  const banners = byId('banners')
  const later = Array.from(banners.children).find((other) => Number((other as HTMLElement).dataset.turn) > place)
  banners.insertBefore(banner, later ?? null)
}

export function hideBanner(id: string): void {
  findId(id)?.remove()
}
