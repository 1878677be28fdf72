/*
 * Shows, tries, changes and removes the server that does one kind of work, and ties the presses of
 * a screen to those steps. Answers about the server go through `take`, which keeps the new state
 * or the problem, repaints, and says whether the next step may follow. `look` comes first: until
 * an answer has been taken `server` is null, and `draw` has only the problem to show. After that,
 * `draw` picks its view from `server`, `isChanging` and what the work allows.
 */
import { repaint } from '#core/shows'
import { confirmDlg132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { actionRow, choiceRow, settingGroup, textRow } from '#kit/setting-rows'
import { isTrusted } from '#kit/whose-server'
import { askServer, offeredModels, type ServerPlace } from '#relay/connected-server'
import { inQuotes, textOf } from '#rules/text'
import type { ConnectedServer, ServerToConnect } from '#rules/wire/model-routes'

interface Work {
  place: ServerPlace
  title: string
  /** As in "The picture server is connected." */
  one: string
  intro: string
  /** What it learns of the user. */
  gets: string
  /** An example. */
  address: string
  /** Asked for where none is named. Without it, it is the first that the server offers. */
  usualModel?: string
  /** What its key is said to be, where there is more to say than that there is one. */
  keyWords?(): string
  /** Whoever wants one opens its form first. */
  isSecond?: true
  /** Another one does the work from now on, or none. */
  changed(): unknown
}

/** The server for one kind of work, as a screen of Settings shows and changes it. */
export class Connection {
  /** Null until Vexora's own server has told. */
  server: ConnectedServer | null = null
  offered: string[] = []
  /**
   * True once `list` has finished, even with nothing found, so an empty `offered` can be told from
   * one not asked for yet.
   */
  isListed = false
  isTrying = false
  isChanging = false
  problem = ''
  readonly id: string

  constructor(private readonly work: Work) {
    // Keeps what follows the last slash, so "a/b" gives "b", and a place without a slash stays
    // whole. Presses find their connection by this id, so those on one screen need different ones.
    this.id = work.place.replace(/.*\//, '')
  }

  /** What is connected shows at once; the list of its models comes when it has answered. */
  async look(): Promise<void> {
    if (this.take(await askServer(this.work.place))) await this.list()
  }

  /** The relay tries the server first, so a success means that it does its work. */
  async connect(wanted: ServerToConnect): Promise<void> {
    // A press during a trial does nothing. A change of model sends a name alone, so the address
    // may be absent here.
    if (this.isTrying || !(await isTrusted(wanted.url ?? '', this.work.gets))) return
    Object.assign(this, { isTrying: true, problem: '' })
    repaint()
    const answer = await askServer(this.work.place, 'POST', wanted)
    // Cleared before `take`, because that repaints: otherwise the form would be drawn with its
    // button still disabled.
    this.isTrying = false
    // After a refusal `isChanging` stays as it was, so an open form remains open and shows the
    // problem.
    if (!this.take(answer)) return
    this.isChanging = false
    notify20('done', `The ${this.work.one} is connected.`)
    await Promise.all([this.work.changed(), this.list()])
  }

  async remove(): Promise<void> {
    const question = `Remove this ${this.work.one}?`
    if (!(await confirmDlg132(question, 'Vexora forgets its address and its key.', 'Remove'))) return
    if (!this.take(await askServer(this.work.place, 'DELETE'))) return
    // With nothing connected any more, `list` empties `offered` without asking for models.
    await Promise.all([this.work.changed(), this.list()])
  }

  /**
   * Only sets the fields, and unlike `connect` calls no repaint itself.
   */
  another(): void {
    Object.assign(this, { isChanging: true, problem: '' })
  }

  leave(): void {
    Object.assign(this, { isChanging: false, problem: '' })
  }

  /**
   * A success replaces `server` and clears the problem. A refusal or no answer at all leaves
   * `server` untouched and sets only the problem, so what was connected stays on the screen.
   */
  private take(answer: Awaited<ReturnType<typeof askServer>>): boolean {
    if (answer?.ok) Object.assign(this, { server: answer, problem: '' })
    else this.problem = answer?.error ?? 'Vexora’s own server gave no answer. Try again.'
    // A refusal may name the models that the server does have. All of them become suggestions in
    // the form, but the message holds five at most: of eight, it names the first five.
    if (answer?.ok === false && answer.models?.length) {
      this.offered = answer.models
      this.problem += ` It offers ${answer.models.slice(0, 5).map(inQuotes).join(', ')}.`
    }
    repaint()
    return answer?.ok === true
  }

  private async list(): Promise<void> {
    // `server` is set here, since callers come only after `take` has said true.
    this.offered = this.server!.isThere ? await offeredModels(this.work.place) : []
    this.isListed = true
    repaint()
  }

  /**
   * The order of the cases matters: no answer yet, nothing connected and no right to change it, a
   * second server not asked for yet, the form for a first one, and last what is connected.
   */
  draw(): Markup | null {
    const { server, isChanging } = this
    const { title } = this.work
    if (!server) return html`<p class="empty" role="status">${this.problem}</p>`
    const { isThere } = server
    if (!isThere && !server.mayChange) {
      const about = 'Connected on the computer that Vexora runs on'
      return settingGroup(title, [textRow({ title: 'None yet', about })])
    }
    // Pressing this row sets `isChanging`, so the next drawing passes this case and reaches the
    // form.
    if (!isThere && this.work.isSecond && !isChanging) {
      const row = { title: `Connect a ${this.work.one}`, icon: 'add', press: 'another', id: this.id } as const
      return settingGroup(title, [actionRow(row)])
    }
    if (!isThere) return html`<section class="setting-group"><h2>${title}</h2>${this.form()}</section>`
    const another = actionRow({ title: 'Connect another', icon: 'add', press: 'another', id: this.id })
    // The row goes while the form is open below, as it would only open the same form.
    const rows = this.rows(server.mayChange && !isChanging ? another : null)
    const note = server.from === 'page' ? '' : 'Set where Vexora is started.'
    // The form has its own line for the problem, so the separate one is drawn only without the
    // form.
    return html`
      ${settingGroup(title, rows, this.isTrying && !isChanging ? 'Trying it…' : note)}
      ${server.mayChange && isChanging ? this.form() : html`<p class="field-error" role="alert">${this.problem}</p>`}`
  }

  /** What is connected, and the ways to change it. */
  rows(more: Markup | null = null): Markup[] {
    const { offered, id } = this
    const { from, url, name, hasKey, mayChange } = this.server!
    // The model in use may be missing from the list, or the list may not have come yet. It then
    // goes in front: "b" with "a" and "c" offered gives "b", "a", "c", so the chosen one is among
    // the options.
    const names = name && !offered.includes(name) ? [name, ...offered] : offered
    const shown = name || offered[0] || 'The first that it offers'
    // A single name leaves nothing to choose, so it is shown as plain text, as is one set by the
    // environment.
    const isChoice = mayChange && from !== 'environment' && names.length > 1
    return [
      isChoice
        ? choiceRow({ title: 'Model', name: id, chosen: shown, options: names.map((one) => [one, one]) })
        : textRow({ title: 'Model', value: shown }),
      textRow({ title: 'Address', value: url }),
      textRow({ title: 'Key', value: hasKey ? (this.work.keyWords?.() ?? 'Kept on the server') : 'None' }),
      ...(more ? [more] : []),
      ...(mayChange && from === 'page'
        ? [actionRow({ title: 'Remove', icon: 'delete', press: 'remove', id, isDanger: true })]
        : []),
    ]
  }

  /**
   * The names of its fields are what `typedIn` reads, and `connect` in its data is the key under
   * `presses`. What is typed lives in the page, not in this class.
   */
  form(): Markup {
    const { id, offered, problem, isTrying, isChanging } = this
    const { intro, address, usualModel } = this.work
    const list = `models-offered-${id}`
    return html`<form class="setting-form" data-key="form-${id}" data-submit="connect" data-id="${id}">
      <p>${intro}</p>
      <label class="field">Address <input class="input" name="url" inputmode="url" required placeholder="${address}" autocomplete="off" autocapitalize="off" spellcheck="false" /></label>
      <label class="field">Key <input class="input" name="key" type="password" autocomplete="off" /> <small>If the server asks for one. It is kept encrypted on the computer that Vexora runs on. Only a key of your own: whoever has given you one may read along.</small></label>
      <label class="field">Model <input class="input" name="name" autocomplete="off" list="${list}" placeholder="${usualModel ?? 'The first that it offers'}" />${!usualModel && html` <small>You can also choose it afterwards.</small>`}</label>
      <datalist id="${list}">${offered.map((one) => html`<option value="${one}"></option>`)}</datalist>
      <p class="field-error" role="alert">${problem}</p>
      <div class="dialog-buttons">
        ${isChanging && html`<button type="button" class="button" data-press="cancel" data-id="${id}">Cancel</button>`}
        <button class="button primary" ${isTrying && html`disabled`}>${isTrying ? 'Trying it…' : 'Connect'}</button>
      </div>
    </form>`
  }
}

type ById<T extends unknown[]> = Record<string, (id: string, ...rest: T) => unknown>

/** The `presses` and `changes` of a screen that shows these. */
export function connectionControls(...all: Connection[]): {
  presses: ById<[HTMLElement]>
  changes: Record<string, (name: string) => unknown>
} {
  // The id must belong to one of the connections given, or the call on the result throws.
  const at = (id: string) => all.find((one) => one.id === id)!
  return {
    presses: {
      connect: (id, form) => at(id).connect(typedIn(form as HTMLFormElement)),
      another: (id) => at(id).another(),
      cancel: (id) => at(id).leave(),
      remove: (id) => at(id).remove(),
    },
    changes: Object.fromEntries(all.map((one) => [one.id, (name: string) => one.connect({ name })])),
  }
}

function typedIn(form: HTMLFormElement): ServerToConnect {
  const typed = new FormData(form)
  // The fields are taken apart by position, so both lists must keep the same order.
  const [url, key, name] = ['url', 'key', 'name'].map((field) => textOf(typed.get(field)))
  return { url, key, name }
}
