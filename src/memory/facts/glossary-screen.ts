/*
 * Draws the list of terms with their translations and carries out what is pressed there. `draw`
 * builds everything from `state.translationGlossary76` and from `open`, which lets at most one row
 * show its form. A submitted form passes through `written`, which gives back a usable pair or
 * tells the user why there is none, and the list is altered only inside `change`. Nothing here
 * paints, so a press shows with the next `draw`.
 */
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { actionRow, rowWithButton, settingGroup } from '#kit/setting-rows'
import { change } from '#memory/change-with-undo'
import { emptyLine, takeLine } from '#memory/record-list'
import { cut } from '#rules/text'

const most = 20
const longest = 100
const glossary = ['translationGlossary76'] as const

type Term = (typeof state.translationGlossary76)[number]

/** The term that is being changed, by its original. */
let open: string | null = null

const field = (name: keyof Term, label: string, value = '') =>
  html`<input class="input" name="${name}" value="${value}" maxlength="${longest}" placeholder="${label}" aria-label="${label}" autocomplete="off" dir="auto" />`

export function draw(): Markup {
  const terms = state.translationGlossary76
  return html`
    <p class="setting-note">Words and phrases that always translate the same way. They go along when a text that holds them is translated, and terms a translation review learns are added here too. At most ${most} terms.</p>
    <form class="setting-form" data-submit="addTerm">
      ${field('source', 'Original')} ${field('translated', 'Translation')}
      <div><button class="button primary" ${terms.length >= most && html`disabled`}>Add a term</button></div>
    </form>
    <div class="record-part">${
      settingGroup('Terms', terms.map(termRow)) ??
      emptyLine(
        'No saved terms yet. Add a word or phrase that must always translate the same way — a product name, for example.',
      )
    }</div>`
}

function termRow({ source, translated }: Term): Markup {
  const row = actionRow({ title: source, about: translated, press: 'openTerm', id: source })
  const beside = rowWithButton(row, { label: 'Remove', about: source, press: 'removeTerm', id: source })
  if (source !== open) return beside
  return html`<div data-key="term ${source}">${beside}
    <form class="record-detail" data-submit="changeTerm" data-id="${source}">
      ${field('source', 'Original', source)} ${field('translated', 'Translation', translated)}
      <div><button class="button primary">Save</button></div>
    </form>
  </div>`
}

/** What is written in a form; nothing when it can't stand in the list, of which the user is told. */
function written(form: HTMLElement, others: readonly Term[]): Term | null {
  // The length is cut here too, since `maxlength` holds back typing but not a value set by a
  // script.
  const [source, translated] = [takeLine(form, 'source'), takeLine(form, 'translated')].map((text) =>
    cut(text, longest),
  ) as [string, string]
  // Capitals don't tell terms apart: with `lake` in the list, `Lake` is refused. This keeps the
  // original fit to serve as the id of its row.
  const isKnown = others.some((term) => term.source.trim().toLowerCase() === source.toLowerCase())
  if (source && translated && !isKnown) return { source, translated }
  notify20('action', isKnown ? 'That term is already in the glossary.' : 'Both sides of a term are needed.')
  return null
}

export const presses = {
  addTerm(_: string, form: HTMLElement) {
    const terms = state.translationGlossary76
    // The button is disabled only as of the last drawing, so the count is checked again at the
    // press.
    if (terms.length >= most) return void notify20('action', 'The glossary holds at most 20 terms.')
    const term = written(form, terms)
    // A refused form isn't emptied, so that what was typed can be mended.
    if (term && change(glossary, 'Term saved', () => terms.push(term))) (form as HTMLFormElement).reset()
  },
  openTerm(source: string) {
    open = open === source ? null : source
  },
  changeTerm(former: string, form: HTMLElement) {
    const terms = state.translationGlossary76
    const term = terms.find(({ source }) => source === former)
    // The term is left out of the comparison, or saving only a new translation would clash with
    // itself. `toSpliced` makes a copy, so the list is still whole if the form is refused.
    const next = term && written(form, terms.toSpliced(terms.indexOf(term), 1))
    // Written into the same record, so the term keeps its place in the list.
    if (next && change(glossary, 'Term changed', () => Object.assign(term, next))) open = null
  },
  removeTerm(source: string) {
    change(glossary, 'Term removed', () => {
      state.translationGlossary76 = state.translationGlossary76.filter((term) => term.source !== source)
    })
  },
}

/**
 * `open` lives in the module and outlasts a drawing; without this, the same row would still be
 * unfolded the next time.
 */
export function closed(): void {
  open = null
}
