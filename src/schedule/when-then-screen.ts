/*
 * Draws the settings section for these rules and answers its form and buttons. drawHooks builds
 * the markup anew from state.hooks147, with one hookRow for a rule and a form for a new one. The
 * names written there, such as 'addHook' and 'tryHook', are the keys of hookPresses, so both have
 * to change together. The answer of a try is kept in tries, outside the saved state, and shows in
 * the row at the next draw.
 */
import { late } from '#core/late'
import type { Hook } from '#core/records'
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import type { Options } from '#kit/setting-rows'
import { line, recordButton, selectField, takeLine, timeWord } from '#memory/record-list'
import { isAble } from '#models/abilities'
import { idOf, schedulerMirrorRead20 } from '#schedule/reminders-here'
import {
  addHook147,
  dryRunHook147,
  HOOK_EVENTS147,
  type HookEvent,
  logsOf,
  removeHook147,
  setHookEnabled147,
} from '#schedule/when-then-rules'

/** What a try has answered, by the hook's id. */
const tries = new Map<string, string>()
/**
 * How many results a row shows. logsOf keeps the order of the log, where later calls stand in
 * front, so slice takes recent ones.
 */
const mostLogs = 3

/** Nobody waits for what can't happen yet. */
const happens: Partial<Record<HookEvent, () => boolean>> = {
  'build.finished': () => isAble('apps'),
  'job.failed': () => late.VexoJobs20 !== undefined,
}
/**
 * An event without a check in happens gives undefined, which "?? true" lets through, while a false
 * from a check stays false. This filters the form alone: a row takes its label from HOOK_EVENTS147
 * itself, so a rule keeps it when its event is no longer offered.
 */
const events = (): Options =>
  (Object.keys(HOOK_EVENTS147) as HookEvent[])
    .filter((event) => happens[event]?.() ?? true)
    .map((event) => [event, HOOK_EVENTS147[event].label])
const actions: Options = [
  ['post', 'Post a message'],
  ['run-task', 'Run a scheduled task'],
]
const formats: Options = [
  ['text', 'Plain text'],
  ['letter', 'Letter'],
  ['widget', 'Card'],
]

export function drawHooks(): Markup {
  const tasks: Options = schedulerMirrorRead20().map((task) => [idOf(task), task.text || task.name || 'Scheduled task'])
  return html`<div id="hooksList147" class="record-part">
    <section class="setting-group">
      <h2>When something happens</h2>
      <p class="setting-note">Vexora can then post a message or run one of your routines.</p>
      ${state.hooks147.list.length > 0 && html`<div class="rows">${state.hooks147.list.map(hookRow)}</div>`}
      <details class="hook-form">
        <summary class="button">New rule</summary>
        <form class="setting-form" data-submit="addHook">
          <input class="input" name="name" maxlength="80" placeholder="Name" aria-label="Name of the rule" autocomplete="off" dir="auto" />
          ${selectField('event', 'When', events(), '')}
          ${selectField('action', 'What to do', actions, 'post')}
          <textarea class="input for-post" name="message" rows="2" maxlength="500" placeholder="Message to post — {subject} is what happened, {detail} is why." aria-label="Message" dir="auto"></textarea>
          <div class="for-post">${selectField('format', 'Form', formats, 'text')}</div>
          <div class="for-task">${selectField('taskId', 'Task', [['', 'Which task?'], ...tasks], '')}</div>
          <button class="button primary">Add rule</button>
        </form>
      </details>
    </section>
  </div>`
}

function hookRow(hook: Hook): Markup {
  const { id = '', name, event, action, format, message, enabled } = hook
  const deed = action === 'run-task' ? 'run a task' : 'post a message'
  const about = line(`${HOOK_EVENTS147[event].label} → ${deed}`, format !== 'text' && format, !enabled && 'off')
  return html`<div data-key="${id}">
    <div class="row"><span class="row-text">${name} <small>${about}</small>${action === 'post' && message && html`<small>"${message}"</small>`}</span></div>
    <div class="record-detail">
      ${tries.has(id) && html`<p class="setting-note" role="status">${tries.get(id)}</p>`}
      ${logsOf(id)
        .slice(0, mostLogs)
        .map(({ at, result }) => html`<p class="setting-note">${timeWord(at)} — ${result}</p>`)}
      <div class="setting-buttons">
        ${recordButton(enabled ? 'Disable' : 'Enable', 'toggleHook', id)}
        ${recordButton('Try it', 'tryHook', id)}
        ${recordButton('Delete', 'deleteHook', id, 'danger')}
      </div>
    </div>
  </div>`
}

const hookNamed = (id: string) => state.hooks147.list.find((hook) => hook.id === id)

export const hookPresses = {
  addHook(_: string, form: HTMLElement) {
    const field = (name: string) => takeLine(form, name)
    const [name, message, taskId] = [field('name'), field('message'), field('taskId')]
    // Anything but 'run-task' counts as a post, which is how normHook147 decides too. The checks
    // below depend on it: a post needs a message, a run needs a task.
    const isPost = field('action') !== 'run-task'
    // Each refusal returns before the rule is added and the form is reset, so what was typed
    // stays, and the focus moves to the field that is wanted.
    const refuse = (why: string, wanted: string) => {
      notify20('action', why)
      form.querySelector<HTMLElement>(`[name=${wanted}]`)?.focus()
    }
    if (!name) return refuse('Give the rule a name first.', 'name')
    if (isPost && !message) return refuse('Write the message this rule posts.', 'message')
    if (!isPost && !taskId) return refuse('Pick the task this rule runs.', 'taskId')
    const action = isPost ? 'post' : 'run-task'
    const format = field('format') as Hook['format']
    if (!addHook147({ name, event: field('event') as HookEvent, action, message, taskId, format, enabled: true }))
      return notify20('action', 'That rule could not be added.')
    ;(form as HTMLFormElement).reset()
    notify20('done', 'Rule added.')
  },
  // Turns round what is stored now, not what the button said. For an id that is gone the new value
  // would be true, but setHookEnabled147 finds no hook and saves nothing.
  toggleHook: (id: string) => setHookEnabled147(id, !hookNamed(id)?.enabled),
  // dryRunHook147 takes undefined as well, so a rule deleted meanwhile gets an answer instead of
  // an exception. The void keeps the Map that set returns from becoming the result of the press.
  tryHook: (id: string) => void tries.set(id, dryRunHook147(hookNamed(id)).text),
  deleteHook: (id: string) => removeHook147(id),
}
