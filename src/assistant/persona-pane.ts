import { tones } from '#assistant/persona'
import type { Persona } from '#core/records'
import { type State, state } from '#core/state'
import { save } from '#core/storage'
import { confirmDlg132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { pickRow, rowWithButton, settingGroup } from '#kit/setting-rows'
import { cut, inQuotes, shorten } from '#rules/text'

const mostPersonas = 12
const longestName = 40
const longestInstruction = 500
const shownOfInstruction = 80
/** It is always there to go back to. */
const usual = 'default'

export function drawTone(): Markup {
  const toneButtons = tones.map(
    (tone) =>
      html`<button type="button" data-press="tone" data-id="${tone}" aria-pressed="${String(tone === state.tone20)}">${tone.charAt(0).toUpperCase() + tone.slice(1)}</button>`,
  )
  return html`<section class="setting-group">
      <h2>Tone</h2>
      <div id="toneRow20" class="segments" role="group" aria-label="Tone">${toneButtons}</div>
    </section>`
}

export function draw(): Markup {
  return html`
    <div id="personaList20">${settingGroup(
      'Personas',
      state.personas20.map(personaRow),
      'Each has instructions of its own. Those of the one in use stand above.',
    )}</div>
    <form class="setting-group setting-form" data-submit="addPersona">
      <h2>Add a persona</h2>
      <input id="personaName20" class="input" name="name" maxlength="${longestName}" placeholder="Name" aria-label="Name of the persona" autocomplete="off" dir="auto" />
      <textarea id="personaInstr20" class="input" name="instruction" maxlength="${longestInstruction}" rows="3" placeholder="Instruction, e.g. Explain step by step" aria-label="Instruction" dir="auto"></textarea>
      <div><button id="personaAdd20" class="button">Add</button></div>
    </form>`
}

function personaRow({ id, name, instruction }: Persona): Markup {
  const row = pickRow({
    title: name,
    about: shorten(instruction ?? '', shownOfInstruction),
    press: 'persona',
    id,
    isChosen: id === state.activePersona20,
  })
  return id === usual ? row : rowWithButton(row, { label: 'Remove', about: name, press: 'removePersona', id })
}

export const presses = {
  persona(id: string) {
    state.activePersona20 = id
    save()
  },
  tone(tone: string) {
    state.tone20 = tone as State['tone20']
    save()
  },
  addPersona,
  removePersona,
}

function addPersona(_: string, element: HTMLElement): void {
  const form = element as HTMLFormElement
  const typed = new FormData(form)
  const text = (field: string) => String(typed.get(field) ?? '').trim()
  const name = cut(text('name'), longestName)
  const refusal = !name
    ? 'Give the persona a name first.'
    : state.personas20.length >= mostPersonas && `You can keep ${mostPersonas} personas — remove one first.`
  if (refusal) return void notify20('action', refusal)
  const instruction = cut(text('instruction'), longestInstruction)
  state.personas20 = [...state.personas20, { id: `p${Date.now().toString(36)}`, name, instruction }]
  save()
  form.reset()
}

async function removePersona(id: string): Promise<void> {
  const { name } = state.personas20.find((persona) => persona.id === id)!
  if (!(await confirmDlg132(`Remove ${inQuotes(name)}?`, 'Its instruction goes with it.', 'Remove'))) return
  state.personas20 = state.personas20.filter((persona) => persona.id !== id)
  if (state.activePersona20 === id) state.activePersona20 = usual
  save()
}
