/*
 * Draws the screen where a setup is imported or exported and agents are made or removed, and
 * answers its buttons. An import has two stages: `importFile` parses and checks the text and
 * leaves it in `view.pending`, which `draw` shows as a review, and `approve` hands it to
 * `applyTeamFile` and saves. What the screen says and holds meanwhile sits in `view`, outside
 * `state`. For a new agent the handlers pass the form's data on and show the message that comes
 * back.
 */
import { chooseMode, drawNewAgent, dropAgent, nextStep, saveAgent, startAgent, stepBack } from '#agents/new-agent'
import { applyTeamFile, exportedSetup, isOneAgent, teamTarget, teamTargets } from '#agents/team-setup'
import { askForModels } from '#assistant/known-models'
import { downloadText129 } from '#chats/sharing/export'
import type { TeamAgent } from '#core/records'
import { paintNow, repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { chooseFile } from '#kit/choose-file'
import { html, type Markup } from '#kit/markup'
import { findId } from '#kit/page'
import { choiceRow, rowWithButton, settingGroup, textRow } from '#kit/setting-rows'
import { shortModel76 } from '#models/catalogue'
import {
  type TeamFile,
  type TeamFileCheck,
  teamFileParse76,
  teamFileReview76,
  teamFileValidate76,
} from '#rules/builds/team-files'
import { asDrawn, asSeen } from '#rules/text'

/** A larger one is something else, and would only hold up the page. */
const longestFile = 1_000_000

/** The review itself has the beginning. */
const shownInReview = 200

/**
 * One object for the whole module, so it outlasts a redraw. The handlers change its fields, and
 * `draw` reads them afresh.
 */
const view = {
  message: '',
  /** Read and checked, and nothing of it is in use before the user's yes. */
  pending: null as { file: TeamFile; check: TeamFileCheck } | null,
  target: 'work',
}

export function draw(): Markup {
  return html`<div id="teamFilesBox76" class="setting-form">
    <p>Share a whole setup from one file — a channel's instructions and members, its routines, and its projects. The file is reviewed first: nothing is applied until you approve it. Connections stay off, routines arrive paused, and no file can carry credentials, conversations, permissions, memory or computer access.</p>
    <div class="setting-buttons">
      <button type="button" class="button" data-press="import">Import a team file…</button>
      <button type="button" class="button" data-press="export">Export this setup</button>
    </div>
    <p id="teamMsg76" role="status">${view.message}</p>
    ${view.pending && review(view.pending)}
    ${drawNewAgent() ?? html`<div><button type="button" class="button" data-press="newAgent">New agent…</button></div>`}
    <div id="teamAgentsList129">${agents()}</div>
  </div>`
}

function review({ file, check }: { file: TeamFile; check: TeamFileCheck }): Markup {
  const target = teamTargets().find(([id]) => id === view.target)?.[1] ?? 'Work'
  const isForSpace = !isOneAgent(file)
  // Instructions are the one part of a space that applying overwrites, while members and routines
  // are added to. So the warning is due when the file brings some and the target has more than
  // blanks.
  const replaces = isForSpace && file.instructions && teamTarget(view.target)?.instructions?.trim()
  return html`<section class="card setting-form" aria-label="Review">
    <p class="as-written">${teamFileReview76(file, check)}</p>
    ${
      file.instructions.length > shownInReview &&
      html`<div class="setting-group"><h2>The whole instructions</h2><p class="as-written" dir="auto">${file.instructions}</p></div>`
    }
    ${isForSpace && settingGroup('', [choiceRow({ title: 'Apply to', name: 'target', chosen: view.target, options: teamTargets() })])}
    ${replaces && html`<p><strong>These replace the instructions of ${target}.</strong></p>`}
    <div class="setting-buttons">
      <button type="button" class="button primary" data-press="approve">Approve and apply</button>
      <button type="button" class="button" data-press="discard">Discard</button>
    </div>
  </section>`
}

function agents(): Markup | null {
  const { teamAgents129 } = state
  if (teamAgents129.length > 0)
    return settingGroup('Agents', teamAgents129.map(agentRow), 'A chat gets its agent where you choose its model.')
  return html`<p class="setting-note">No agents yet — make one with New agent, or import a team file that carries one.</p>`
}

/**
 * A record without an id gets an empty one here, and `removeAgent` reads a missing id in the same
 * way, so its button still finds it.
 */
function agentRow({ id = '', name, description, mode, model, hidden }: TeamAgent): Markup {
  const marks = [mode === 'subagent' && 'subagent', hidden && 'hidden'].filter(Boolean).join(' · ')
  const called = name || 'Agent'
  const row = textRow({
    title: marks ? `${called} (${marks})` : called,
    about: [mode || 'primary', model ? shortModel76(model) : 'Auto', description].filter(Boolean).join(' · '),
  })
  return rowWithButton(row, { label: 'Remove', about: called, press: 'removeAgent', id })
}

const say = (message: string) => void Object.assign(view, { message })
const typedIn = (form: HTMLElement) => new FormData(form as HTMLFormElement)

/**
 * The keys are the `data-press` values in the markup, here and in the form for a new agent, so a
 * name has to change in both places.
 */
export const presses = {
  import: importFile,
  export: exportSetup,
  approve,
  discard: () => void Object.assign(view, { pending: null, message: '' }),
  newAgent() {
    startAgent()
    showStep('')
  },
  cancelAgent: dropAgent,
  stepBack() {
    stepBack()
    showStep('')
  },
  agentMode: chooseMode,
  nextStep: (_: string, form: HTMLElement) => showStep(nextStep(typedIn(form))),
  saveAgent: (_: string, form: HTMLElement) => say(saveAgent(typedIn(form))),
  removeAgent(id: string) {
    state.teamAgents129 = state.teamAgents129.filter((agent) => (agent.id ?? '') !== id)
    save()
  },
}

/**
 * The key is the `name` of the choice row in the review.
 */
export const changes = {
  target: (id: string) => void Object.assign(view, { target: id }),
}

/** An agent can name one of the models that are there now. */
export function opened(): void {
  // Nothing waits for the models: the screen is there at once and is drawn again when they come.
  void askForModels(repaint)
}

/**
 * Leaves `view.pending` as it is, so a file under review outlasts this.
 */
export function closed(): void {
  dropAgent()
  say('')
}

/** Whoever works with the keys goes on in the step that has just come. */
function showStep(message: string): void {
  say(message)
  // The step has to be on the page before its first field can be looked up. After the last step
  // there may be no form, and then the focus stays where it is.
  paintNow()
  findId('newAgentBox129')?.querySelector<HTMLElement>('input, button, select')?.focus()
}

async function importFile(): Promise<void> {
  const chosen = await chooseFile('.md,.txt,text/markdown,text/plain')
  // With no file chosen, a review that is already open stays.
  if (!chosen) return
  // The former review goes before the new file is read. If that one is refused, no older file is
  // left to approve by mistake.
  Object.assign(view, { pending: null, target: 'work' })
  // The cut is made in bytes and before reading, so a file of 5,000,000 bytes has its first
  // 1,000,000 read and parsed.
  const read = teamFileParse76(asSeen(asDrawn(await chosen.slice(0, longestFile).text())))
  if (!read.ok) return say(read.error)
  const check = teamFileValidate76(read.file)
  if (!check.ok) return say(`That file cannot be imported: ${check.errors.join(' ')}`)
  // The check is kept with the file because the review's text is made from both.
  Object.assign(view, { pending: { file: read.file, check }, message: '' })
}

function exportSetup(): void {
  const { id, text, stripped } = exportedSetup()
  downloadText129(text, `vexora-team-${id}.md`, 'text/markdown')
  say(stripped > 0 ? `Exported. ${stripped} secret-shaped field(s) were stripped from the file.` : 'Exported.')
}

function approve(): void {
  // `pending` is emptied once the file is applied, so a second press ends here and does not add
  // the same agent twice.
  if (!view.pending) return
  applyTeamFile(view.pending.file, view.target)
  view.pending = null
  save()
  say('Applied. Connections stayed off and the routines arrived paused.')
}
