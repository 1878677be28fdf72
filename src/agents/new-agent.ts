/*
 * Draws the form in which the user makes an agent and keeps what was entered between its steps.
 * One draft in this module is the whole state: startAgent creates it, the step functions move it
 * along, and saving or cancelling clears it. Name, texts and mode are stored in the draft as the
 * user goes on, while the fields of the last step are read from the form only on saving. The
 * functions that take a form return the text to show, and an empty one means that there is nothing
 * to say.
 */
import { type AgentDraft, addAgent, longestInstructions, newAgent } from '#agents/team-setup'
import { modelList } from '#assistant/model-list'
import { downloadText129 } from '#chats/sharing/export'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { choiceRow, type Options, settingGroup } from '#kit/setting-rows'
import { shortModel76 } from '#models/catalogue'
import { cut } from '#rules/text'

type Draft = Pick<AgentDraft, 'name' | 'description' | 'instructions' | 'mode'> & { step: 1 | 2 | 3 }

/**
 * Null means that no agent is being made; drawing, stepping and saving then do nothing. It lives
 * in memory only, so a reload loses it.
 */
let draft: Draft | null = null

const modes = [
  ['primary', 'Primary — you talk to it'],
  ['subagent', 'Subagent — works behind another'],
] as const
const depths: Options = [
  ['', 'Standard'],
  ['quick', 'Quick'],
  ['deep', 'Deep'],
]

export function startAgent(): void {
  draft = { step: 1, name: '', description: '', instructions: '', mode: 'primary' }
}

export function dropAgent(): void {
  draft = null
}

/** Three short steps, so that nobody has to understand all of it at once. Nothing while no agent is being made. */
export function drawNewAgent(): Markup | null {
  if (!draft) return null
  // The last step submits to saveAgent, the earlier ones to nextStep. The key changes with the
  // step, which tells the forms apart.
  return html`<form id="newAgentBox129" class="setting-form" novalidate data-key="new-agent-${draft.step}" data-submit="${draft.step === 3 ? 'saveAgent' : 'nextStep'}">
    <h2>New agent</h2>
    ${steps[draft.step](draft)}
  </form>`
}

const steps: Record<Draft['step'], (draft: Draft) => Markup> = {
  1: ({ name, description, instructions }) => html`
    <label class="field">Name <input id="newAgentName129" name="name" class="input" value="${name}" maxlength="60" placeholder="Agent name" autocomplete="off" dir="auto" /></label>
    <label class="field">What it does <input id="newAgentDesc129" name="description" class="input" value="${description}" maxlength="200" placeholder="A short description" autocomplete="off" dir="auto" /></label>
    <label class="field">Instructions <textarea name="instructions" class="input" rows="4" maxlength="${longestInstructions}" placeholder="How it should answer (optional)" dir="auto">${instructions}</textarea></label>
    <div class="setting-buttons"><button class="button primary">Next</button><button type="button" class="button" data-press="cancelAgent">Cancel</button></div>`,
  2: ({ mode }) => html`
    <p>Is this agent one you talk to, or one that works behind another agent?</p>
    <div class="chips" role="group" aria-label="Kind of agent">${modes.map(
      ([id, label]) =>
        html`<button type="button" class="chip" data-press="agentMode" data-id="${id}" aria-pressed="${String(id === mode)}">${label}</button>`,
    )}</div>
    <div class="setting-buttons"><button class="button primary">Next</button><button type="button" class="button" data-press="stepBack">Back</button></div>`,
  // Nothing typed here goes into the draft, so a step back and forth again draws these fields at
  // their defaults.
  3: () => html`
    <p>Which model should this agent answer with? Auto leaves it to the usual walk.</p>
    ${settingGroup('', [
      choiceRow({ title: 'Model', name: 'model', chosen: '', options: [['', 'Auto'], ...models()] }),
      choiceRow({ title: 'Thoroughness', name: 'depth', chosen: '', options: depths }),
    ])}
    <label class="field">Variant <input name="variant" class="input" maxlength="120" placeholder="e.g. high (optional)" autocomplete="off" /></label>
    <label class="field">Temperature <input name="temperature" class="input" type="number" min="0" max="2" step="0.1" placeholder="Auto" inputmode="decimal" /></label>
    <label class="field">Step limit <input name="steps" class="input" type="number" min="1" max="100" step="1" placeholder="100" inputmode="numeric" /></label>
    <div class="setting-buttons"><button class="button primary">Save agent</button><button type="button" class="button" data-press="stepBack">Back</button></div>`,
}

/** Those that can answer here. */
function models(): Options {
  return modelList(null).groups.flatMap(({ rows }) => rows.map(({ id }) => [id, shortModel76(id)] as const))
}

/** What the screen then says; nothing while all goes on. */
export function nextStep(typed: FormData): string {
  // Only the first step has fields to read; the mode of the second arrives through chooseMode. The
  // texts are stored before the name is checked, so a missing name doesn't cost the user the rest.
  if (draft?.step === 1) {
    const text = (field: string) => String(typed.get(field) ?? '').trim()
    Object.assign(draft, { name: text('name'), description: text('description'), instructions: text('instructions') })
    if (!draft.name) return 'Give the agent a name first.'
  }
  // 1 goes to 2 and 2 to 3; a call at 3 stays there.
  if (draft) draft.step = draft.step === 1 ? 2 : 3
  return ''
}

/**
 * Reads no form: 3 goes to 2, and 2 or 1 to 1.
 */
export function stepBack(): void {
  if (draft) draft.step = draft.step === 3 ? 2 : 1
}

/**
 * Every value but 'subagent' becomes 'primary', so the draft can't hold an unknown mode.
 */
export function chooseMode(mode: string): void {
  if (draft) draft.mode = mode === 'subagent' ? mode : 'primary'
}

/**
 * The last step's values go on as plain text, with an empty string for a field that was left blank
 * or is absent.
 */
export function saveAgent(typed: FormData): string {
  if (!draft) return ''
  const text = (field: string) => String(typed.get(field) ?? '')
  const agent = newAgent({
    ...draft,
    model: text('model'),
    variant: text('variant'),
    temperature: text('temperature'),
    steps: text('steps'),
    depth: text('depth'),
  })
  const file = addAgent(agent)
  // The draft is kept, so the user can step back and change the words.
  if (!file) return 'That name or description looks like a secret — use plain words.'
  save()
  // The file name needs the draft, so the draft is cleared only afterwards.
  downloadText129(file, `vexora-agent-${slugOf(draft.name)}.md`, 'text/markdown')
  draft = null
  return 'Agent saved. Its team file downloaded too.'
}

/**
 * 'Mail & News!' becomes 'mail-news': each run of other characters turns into one hyphen, so
 * taking a single one off either end is enough. The cut comes last and keeps the file name short.
 */
function slugOf(name: string): string {
  return cut(
    name
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, ''),
    40,
  )
}
