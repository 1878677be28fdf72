/*
 * Opens a modal sheet in which a reaction is picked for one message, and remembers on the device
 * what was picked. Opening paints the sheet into a veil, raises it as a layer and leaves a closing
 * function in a module variable, so a later call can close whatever picker still stands. Typing in
 * the search field repaints the grid alone; the quick row above it stays. A press on an emoji
 * closes the sheet, records the choice and then passes it to `react`.
 */
import { PICKER_SECTIONS173 } from '#chats/messages/emoji'
import { BAR_EMOJI173, isReactionKey, keyOf, react } from '#chats/messages/reactions'
import { readDevice, writeDevice } from '#core/device-store'
import type { Chat, Message } from '#core/records'
import { walkByArrows } from '#kit/arrows'
import { icon } from '#kit/icons'
import { raise } from '#kit/layers'
import { html, type Markup, paint } from '#kit/markup'
import { onPress } from '#kit/page'
import { onPresses } from '#kit/presses'
import { exitTime } from '#kit/screen-size'

const recentKey = 'vexora_react_freq173'
const mostKept = 16
const mostShown = 8
const furthestPull = 80

/** Picked lately, the last one first. The usual reactions are always at hand and never stand here. */
export function readFreq173(): string[] {
  // What is stored may be anything: without an array the list is empty, and an entry that isn't
  // its own key is dropped. This happens on reading, so what `recordFreq173` writes is filtered
  // the next time it is read.
  return readDevice(recentKey, (stored) =>
    (Array.isArray(stored) ? stored : []).filter((emoji) => isReactionKey(emoji) && keyOf(emoji) === emoji),
  )
}

export function recordFreq173(emoji: string): void {
  // The emoji leaves its old place before it goes to the front, so none stands twice: with A, B, C
  // stored, picking C gives C, A, B. A seventeenth entry falls off the end.
  writeDevice(recentKey, [emoji, ...readFreq173().filter((one) => one !== emoji)].slice(0, mostKept))
}

/**
 * Set only while a picker is open, so `closePicker173` does nothing at other times.
 */
let close: (() => void) | undefined

export function openPicker173(message: Message, chat: Chat): void {
  // Otherwise the closing function of an open picker would be overwritten below, and its veil
  // would stay on the page.
  closePicker173()
  const veil = Object.assign(document.createElement('div'), {
    id: 'reactPicker173',
    className: 'backdrop react-picker173',
  })
  paint(
    veil,
    html`<div class="sheet react-picker-sheet173" role="dialog" aria-modal="true" aria-label="Reactions" tabindex="-1"><div class="react-picker-handle173"></div><label class="search-field">${icon('search')}<input type="search" class="react-picker-search173" placeholder="Search reactions" aria-label="Search reactions" autocomplete="off"></label><div id="reactPickerQuick173" class="react-picker-quick173">${[...BAR_EMOJI173, '🔥', '🎉'].map((emoji) => emojiButton(emoji, 'reaction'))}</div><div id="reactPickerGrid173" class="react-picker-grid173">${found('')}</div></div>`,
  )
  document.body.append(veil)
  const sheet = veil.firstElementChild as HTMLElement
  // Sought in this veil and not in the document, since a former veil with the same ids may still
  // be there until `exitTime` has passed.
  const grid = veil.querySelector('#reactPickerGrid173')!
  const search = veil.querySelector('input')!
  // Not in the search field: on a phone, the keyboard would cover what there is to choose.
  const lower = raise(sheet, { close: closePicker173, focus: sheet })
  close = () => {
    // Cleared before anything else, so a second call while the sheet is closing finds nothing to
    // do.
    close = undefined
    lower()
    veil.dataset.closing = 'true'
    setTimeout(() => veil.remove(), exitTime)
  }
  search.addEventListener('input', () => paint(grid, found(search.value.trim().toLowerCase())))
  // Clicks inside the sheet bubble up to here as well, but their target isn't the veil.
  veil.addEventListener('click', ({ target }) => target === veil && closePicker173())
  onPress(sheet, {
    'data-emoji173': (emoji) => {
      closePicker173()
      recordFreq173(emoji)
      react(chat, message, emoji)
    },
  })
  walkByArrows(sheet)
  pullDown(sheet)
}

export function closePicker173(): void {
  close?.()
}

function found(words: string): Markup[] {
  const sections = Object.entries(PICKER_SECTIONS173)
  if (!words) {
    const recent = readFreq173()
      .slice(0, mostShown)
      .map((emoji) => emojiButton(emoji, 'recent'))
    const usual = BAR_EMOJI173.map((emoji) => emojiButton(emoji, 'reaction'))
    return [
      section('Frequently used', recent.length > 0 ? recent : usual),
      ...sections.map(([name, items]) =>
        section(
          name,
          items.map(([emoji, title]) => emojiButton(emoji, title)),
        ),
      ),
    ]
  }
  // An emoji is found by any part of its name: "art" finds one called "heart". The words arrive
  // trimmed and in lower case.
  const matches = sections.flatMap(([, items]) => items.filter(([, name]) => name.includes(words)))
  return [
    section(
      'Results',
      matches.map(([emoji, name]) => emojiButton(emoji, name)),
    ),
    matches.length > 0 ? html`` : html`<p class="react-picker-none173">No reactions match "${words}".</p>`,
  ]
}

function section(name: string, buttons: Markup[]): Markup {
  return html`<h2>${name}</h2><div class="react-picker-row173">${buttons}</div>`
}

function emojiButton(emoji: string, title: string): Markup {
  return html`<button type="button" data-emoji173="${emoji}" title="${title}" aria-label="${emoji} ${title}">${emoji}</button>`
}

/** By its handle, the sheet is pulled away. */
function pullDown(sheet: HTMLElement): void {
  onPresses(sheet.querySelector<HTMLElement>('.react-picker-handle173')!, () => {
    const put = (down: number) => {
      // The sheet follows a pull downwards only; at zero or above, it goes back to its own place.
      sheet.style.translate = down > 0 ? `0 ${down}px` : ''
    }
    return {
      move: ({ down }) => put(down),
      cancel: () => put(0),
      end({ down }) {
        // Let go at 80 it springs back, at 81 it closes.
        if (down > furthestPull) closePicker173()
        else put(0)
      },
    }
  })
}
