/*
 * Draws the form for connecting a server and reads back what was typed into it. The two halves
 * meet in the field names `url`, `key` and `name`: `serverForm` writes them into the markup, and
 * `serverTyped` looks them up in the submitted form. Sending it runs `presses.connect` of the
 * screen around it, and Cancel runs `presses.cancel`.
 */
import { html, type Markup } from '#kit/markup'
import { textOf } from '#rules/text'
import type { ModelToConnect } from '#rules/wire/model-routes'

interface ServerForm {
  /** Given to `presses.connect` and `presses.cancel`, where a screen has several. */
  id?: string
  intro: string
  /**
   * Only a placeholder: it is not sent when the field stays empty, and `required` asks for a typed
   * address.
   */
  address: string
  suggested: readonly string[]
  problem: string
  /**
   * Locks the submit button and changes its words, so a second press can't send the form
   * meanwhile.
   */
  isTrying: boolean
  canCancel: boolean
}

/** Address, key and model of a server that the user connects. */
export function serverForm({ id, intro, address, suggested, problem, isTrying, canCancel }: ServerForm): Markup {
  // The input finds its suggestions by this id, so each form on a screen needs its own: with the
  // id "a" it is `models-offered-a`, without one `models-offered`.
  const list = `models-offered${id ? `-${id}` : ''}`
  return html`<form class="setting-form" data-key="form-${id}" data-submit="connect" data-id="${id}">
    <p>${intro}</p>
    <label class="field">Address <input class="input" name="url" inputmode="url" required placeholder="${address}" autocomplete="off" autocapitalize="off" spellcheck="false" /></label>
    <label class="field">Key <input class="input" name="key" type="password" autocomplete="off" /> <small>If the server asks for one. It is kept encrypted on the computer that Vexora runs on.</small></label>
    <label class="field">Model <input class="input" name="name" autocomplete="off" list="${list}" placeholder="The first that it offers" /> <small>You can also choose it afterwards.</small></label>
    <datalist id="${list}">${suggested.map((one) => html`<option value="${one}"></option>`)}</datalist>
    <p class="field-error" role="alert">${problem}</p>
    <div class="dialog-buttons">
      ${canCancel && html`<button type="button" class="button" data-press="cancel" data-id="${id}">Cancel</button>`}
      <button class="button primary" ${isTrying && html`disabled`}>${isTrying ? 'Trying it…' : 'Connect'}</button>
    </div>
  </form>`
}

export function serverTyped(form: HTMLFormElement): ModelToConnect {
  const typed = new FormData(form)
  // The order of the names has to match the order in which they are taken apart.
  const [url, key, name] = ['url', 'key', 'name'].map((field) => textOf(typed.get(field)))
  return { url, key, name }
}
