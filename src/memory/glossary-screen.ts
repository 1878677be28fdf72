/*
 * Draws the list of fixed translations with a form to add one, and handles the two presses that
 * change it. The markup names its handlers by text, addTerm and removeTerm, which have to match
 * the keys of presses. Both work on the same list in the state and make their edits inside change.
 */
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { rowText, rowWithButton, settingGroup } from '#kit/setting-rows'
import { change } from '#memory/changes'
import { emptyLine, takeLine } from '#memory/record-list'
import { cut } from '#rules/text'

/**
 * Limits the button in draw as well as addTerm, whose notice has the number written out and has to
 * change along with it.
 */
const most = 20
const longest = 100
const glossary = ['translationGlossary76'] as const

export function draw(): Markup {
  const terms = state.translationGlossary76
  // The source doubles as the id that removeTerm gets back, so it has to be unique in the list.
  const rows = terms.map(({ source, translated }) =>
    rowWithButton(html`<div class="row">${rowText({ title: source, about: translated })}</div>`, {
      label: 'Remove',
      about: source,
      press: 'removeTerm',
      id: source,
    }),
  )
  // The names given here are the ones that addTerm reads from the form.
  const field = (name: string, label: string) =>
    html`<input class="input" name="${name}" maxlength="${longest}" placeholder="${label}" aria-label="${label}" autocomplete="off" dir="auto" />`
  return html`
    <p class="setting-note">Words and phrases that always translate the same way. They are sent with every translation, and terms a translation review learns are added here too. At most ${most} terms.</p>
    <form class="setting-form" data-submit="addTerm">
      ${field('source', 'Original')} ${field('translated', 'Translation')}
      <div><button class="button primary" ${terms.length >= most && html`disabled`}>Add a term</button></div>
    </form>
    <div class="record-part">${
      settingGroup('Terms', rows) ??
      emptyLine(
        'No saved terms yet. Add a word or phrase that must always translate the same way — a product name, for example.',
      )
    }</div>`
}

export const presses = {
  addTerm(_: string, form: HTMLElement) {
    // The maxlength of a field only restrains typing, so both texts are cut to the limit here too.
    const [source, translated] = [takeLine(form, 'source'), takeLine(form, 'translated')].map((text) =>
      cut(text, longest),
    ) as [string, string]
    const terms = state.translationGlossary76
    // Case is ignored and the translation plays no part: with "Rex" stored, "rex" is refused
    // whatever it is to become.
    const isKnown = terms.some((term) => term.source.trim().toLowerCase() === source.toLowerCase())
    if (!source || !translated) return void notify20('action', 'Both sides of a term are needed.')
    if (isKnown) return void notify20('action', 'That term is already in the glossary.')
    // Checked here as well, since the disabled button only reflects the list as it was when drawn.
    if (terms.length >= most) return void notify20('action', 'The glossary holds at most 20 terms.')
    // The form is emptied only if change reports success; otherwise the typed words stay.
    if (change(glossary, 'Term saved', () => terms.push({ source, translated }))) (form as HTMLFormElement).reset()
  },
  removeTerm(source: string) {
    change(glossary, 'Term removed', () => {
      // Compares exactly, unlike the check in addTerm, because the id is the stored source itself.
      state.translationGlossary76 = state.translationGlossary76.filter((term) => term.source !== source)
    })
  },
}
