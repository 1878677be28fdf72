/*
 * Builds a dialog once and gives back the handles to fill, open and close it. `lower` carries the
 * state: it is null while the sheet is closed and otherwise holds what `raise` returned, which
 * closing calls. Closing takes time, so opening has to undo one that is still going on.
 */
import { icon } from '#kit/icons'
import { raise } from '#kit/layers'
import { html, type Markup, paint } from '#kit/markup'
import { byId } from '#kit/page'
import { exitTime } from '#kit/screen-size'

export interface StackedSheet {
  body: HTMLElement
  open(title: string): void
  close(): void
  isOpen(): boolean
}

/** A sheet that may lie over another one, which stays as it was. Made once, when it is first needed. */
export function stackedSheet(id: string, frame: { top?: Markup; foot?: Markup } = {}): StackedSheet {
  // What is in a template is not part of the page; the sheet gets there when it is first opened.
  const holder = document.createElement('template')
  paint(
    holder,
    html`<div id="${id}" class="backdrop hidden">
      <section class="sheet model-sheet" role="dialog" aria-modal="true" aria-labelledby="${id}-title" tabindex="-1">
        <div class="sheet-head">
          <h2 id="${id}-title" class="dialog-title" dir="auto"></h2>
          <button type="button" class="icon-button" data-close title="Close" aria-label="Close">${icon('close')}</button>
        </div>
        ${frame.top}
        <div class="sheet-body"></div>
        ${frame.foot}
      </section>
    </div>`,
  )
  const backdrop = holder.content.firstElementChild as HTMLElement
  const card = backdrop.querySelector<HTMLElement>('.sheet')!
  const body = backdrop.querySelector<HTMLElement>('.sheet-body')!
  let lower: (() => void) | null = null
  let exit: ReturnType<typeof setTimeout> | undefined

  const close = () => {
    // A second close does nothing, so `lower` runs once for each opening.
    if (!lower) return
    lower()
    lower = null
    backdrop.dataset.closing = 'true'
    exit = setTimeout(() => backdrop.classList.add('hidden'), exitTime)
  }
  backdrop.addEventListener('click', ({ target }) => {
    // A click inside the card bubbles up to here too, so only the bare backdrop and the close
    // button count.
    if (target === backdrop || (target as Element).closest('[data-close]')) close()
  })
  return {
    body,
    close,
    isOpen: () => lower !== null,
    open(title) {
      // Otherwise a sheet opened again within `exitTime` would be hidden by the timer of its last
      // closing.
      clearTimeout(exit)
      delete backdrop.dataset.closing
      backdrop.querySelector('h2')!.textContent = title
      // What is opened last lies on top, and any question above all.
      const questions = byId('confirmModal132')
      if (backdrop.nextElementSibling !== questions) questions.before(backdrop)
      backdrop.classList.remove('hidden')
      // Opening an open sheet changes its title but does not raise it again, so one close is still
      // enough.
      lower ??= raise(card, { close, focus: card })
      body.scrollTop = 0
    },
  }
}
