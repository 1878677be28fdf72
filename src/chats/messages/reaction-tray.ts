import { toHandOn } from '#chats/messages/answer-text'
import { BAR_EMOJI173, react } from '#chats/messages/reactions'
import { addControls, pressControl } from '#chats/messages/row-parts'
import { toggleSelect105 } from '#chats/messages/select-messages'
import { showVoteToast176 } from '#chats/messages/votes'
import { onFirstCall } from '#core/late'
import type { Chat, Message } from '#core/records'
import { walkByArrows } from '#kit/arrows'
import { copyText } from '#kit/clipboard'
import { type IconName, icon } from '#kit/icons'
import { raise } from '#kit/layers'
import { html, type Markup, paint } from '#kit/markup'
import { onPress } from '#kit/page'
import { handOn } from '#kit/share-sheet'

const { openPicker173 } = onFirstCall(() => import('#chats/messages/emoji-picker'), 'openPicker173')

interface Entry {
  label: string
  icon: IconName
  act(message: Message, chat: Chat, row: HTMLElement): unknown
  /** A button of the row, without which there is no entry. On a phone only the last answer shows its buttons. */
  of?: string
}

const pressOf =
  (button: string): Entry['act'] =>
  (_, __, row) => {
    // A menu needs its button in view.
    row.classList.add('with-actions')
    row.querySelector<HTMLElement>(button)?.click()
  }

const entries: Record<string, Entry> = {
  reply: {
    label: 'Reply',
    icon: 'reply',
    act: (message, chat, row) => pressControl('data-more-reply105', { row, message, chat }),
  },
  copy: {
    label: 'Copy',
    icon: 'copy',
    act: async (message) => {
      const copied = await copyText(toHandOn(message))
      showVoteToast176(copied ? 'Copied' : 'Failed to copy to clipboard')
    },
  },
  edit: { label: 'Edit', icon: 'edit', of: '[data-edit]', act: pressOf('[data-edit]') },
  select: { label: 'Select', icon: 'select', act: toggleSelect105 },
  share: {
    label: 'Share',
    icon: 'share',
    act: async (message) => {
      if ((await handOn({ text: toHandOn(message) })) === 'copied') showVoteToast176('Copied to share')
    },
  },
  delete: {
    label: 'Delete',
    icon: 'delete',
    of: '.actions > .icon-button[data-del63]',
    act: pressOf('.actions > [data-del63]'),
  },
  more: { label: 'More', icon: 'more', of: '[data-more]', act: pressOf('[data-more]') },
}

const entriesOf = (row: HTMLElement) => Object.entries(entries).filter(([, { of }]) => !of || row.querySelector(of))

addControls({
  'data-open-react105': {
    title: 'React',
    icon: 'react',
    in: 'more',
    press: ({ row, message, chat, pressedAt }) => openTray105(row, message, chat, pressedAt),
  },
})

const leastMove = 2

let close: (() => void) | undefined

/**
 * The quick reactions to a message, and below them what else can be done with it. `pressedAt` is the height at which a
 * long message was pressed.
 */
export function openTray105(row: HTMLElement, message: Message, chat: Chat, pressedAt?: number): void {
  closeTray105()
  const overlay = document.createElement('div')
  Object.assign(overlay, { id: 'reactOverlay173', className: 'react-overlay173', role: 'dialog', ariaLabel: 'Message' })
  paint(overlay, trayOf(row))
  document.body.append(overlay)
  row.classList.add('has-tray')
  let { top } = row.getBoundingClientRect()
  const settle = () => {
    place(overlay, row, message.role === 'user', pressedAt)
    top = row.getBoundingClientRect().top
  }
  settle()

  const listening = new AbortController()
  const listen = (target: EventTarget, type: string, act: (event: Event) => void) =>
    target.addEventListener(type, act, { capture: true, passive: true, signal: listening.signal })
  // Whoever comes by keyboard begins at the first reaction. For others, none of them is to look chosen, and the composer
  // keeps the focus, or a phone's keyboard would go and take the row with it.
  const focused = document.activeElement as HTMLElement
  const lower = raise(overlay, { close: closeTray105, focus: focused.matches('button:focus-visible') ? null : focused })
  close = () => {
    close = undefined
    listening.abort()
    overlay.remove()
    row.classList.remove('has-tray')
    lower()
  }
  listen(document, 'pointerdown', ({ target }) => overlay.contains(target as Node) || closeTray105())
  listen(document, 'scroll', () => {
    // Rows further up that turn out higher than thought are no reason: the browser holds the view still.
    if (Math.abs(row.getBoundingClientRect().top - top) > leastMove) closeTray105()
  })
  const width = window.innerWidth
  // A phone's keyboard changes the height alone.
  listen(window, 'resize', () => (window.innerWidth === width ? settle() : closeTray105()))
  walkByArrows(overlay)
  // It closes first, so that the focus is back in its row before that row is painted anew.
  onPress(overlay, {
    'data-emoji173': (emoji) => {
      closeTray105()
      react(chat, message, emoji)
    },
    'data-picker173': () => {
      closeTray105()
      void openPicker173(message, chat)
    },
    'data-act173': (name) => {
      closeTray105()
      void entries[name]?.act(message, chat, row)
    },
  })
}

function trayOf(row: HTMLElement): Markup {
  const reactions = BAR_EMOJI173.map(
    (emoji) =>
      html`<button type="button" class="react-bar-btn173" data-emoji173="${emoji}" aria-label="React ${emoji}">${emoji}</button>`,
  )
  const more = entriesOf(row).map(
    ([name, entry]) =>
      html`<button type="button" role="menuitem" data-act173="${name}">${icon(entry.icon)} ${entry.label}</button>`,
  )
  return html`<div class="react-bar173" role="toolbar" aria-label="Reactions" tabindex="-1">${reactions}<button type="button" class="react-bar-btn173 react-bar-plus173" data-picker173 aria-label="More reactions">${icon('add')}</button></div><div class="menu react-menu173" role="menu" aria-label="Actions">${more}</div>`
}

export function closeTray105(): void {
  close?.()
}

const edge = 8

/** Above the message where there is room, else below it, else where it was pressed; at its author's side. */
function place(overlay: HTMLElement, row: HTMLElement, isUser: boolean, pressedAt = Number.POSITIVE_INFINITY): void {
  const [bar, menu] = Array.from(overlay.children) as [HTMLElement, HTMLElement]
  const { left, right, top, bottom } = row.getBoundingClientRect()
  const { clientWidth, clientHeight } = document.documentElement
  const width = Math.max(clientWidth, window.innerWidth)
  const height = Math.max(clientHeight, window.innerHeight)
  const barWidth = bar.offsetWidth || 340
  const barHeight = bar.offsetHeight || 52
  const menuHeight = menu.offsetHeight || 200
  const x = Math.max(edge, Math.min(isUser ? right - barWidth : left, width - barWidth - edge))
  const isAbove = top - barHeight - edge >= edge
  const lowest = height - menuHeight - barHeight - 2 * edge
  const below = bottom + edge <= lowest ? bottom + edge : Math.min(pressedAt - barHeight - 2 * edge, lowest)
  const barTop = isAbove ? top - barHeight - edge : Math.max(edge, below)
  const menuTop = isAbove ? top + 2 : barTop + barHeight + edge
  for (const part of [bar, menu]) part.style.left = `${Math.round(x)}px`
  bar.style.top = `${barTop}px`
  menu.style.top = `${Math.max(edge, Math.min(menuTop, height - menuHeight - edge))}px`
}
