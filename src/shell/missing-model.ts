/*
 * Tells the user that no language model is connected and, where the server lets this device change
 * that, offers a form to connect one. Both the first question and the form go through ask to the
 * same address of the relay. A success closes the form and takes the banner away; a refusal stays
 * in the form, to be corrected.
 */
import { hideBanner, showBanner } from '#kit/banners'
import { closeSheet132, openSheet132 } from '#kit/dialogs'
import { html } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { RELAY65, relayHeaders65 } from '#relay/request'
import type { ConnectedModel, ModelRefused } from '#rules/relay-routes'

const banner = 'missingModel'

/** Before the first message is written, which nobody could answer. */
export async function tellOfMissingModel(): Promise<void> {
  if (!navigator.onLine) return
  const model = await ask<ConnectedModel>()
  // Only a clear false counts. When ask gives null because the server can't be reached, nothing is
  // said about a model.
  if (model?.isThere !== false) return
  showBanner({
    id: banner,
    text: model.mayChange
      ? 'No language model is connected yet.'
      : 'No language model is connected yet. That is done on the computer that Vexora runs on.',
    buttons: model.mayChange ? [{ label: 'Connect one', press: openForm }] : [],
    dismissible: true,
  })
}

function openForm(): void {
  const form = openSheet132(
    'Connect a language model',
    html`<form class="model-form">
      <p>Start a model server on this computer, and Vexora finds it by itself. Or name any other that has the chat-completions interface.</p>
      <label class="field">Address <input class="input" name="url" type="url" required placeholder="https://models.example/v1" autocomplete="off" /></label>
      <label class="field">Key <input class="input" name="key" type="password" autocomplete="off" /> <small>If the server asks for one. It stays on this computer.</small></label>
      <label class="field">Model <input class="input" name="name" autocomplete="off" placeholder="The first that it offers" /></label>
      <p class="field-error" role="alert"></p>
      <div class="dialog-buttons"><button class="button primary">Connect</button></div>
    </form>`,
  )?.querySelector('form')
  form?.addEventListener('submit', (event) => {
    event.preventDefault()
    void connect(form)
  })
}

/** The server tries the model first, so a success means that it answers. */
async function connect(form: HTMLFormElement): Promise<void> {
  const button = form.querySelector('button')!
  const problem = form.querySelector('.field-error')!
  // Held until the answer is in, so that a second press can't send the form again meanwhile.
  button.disabled = true
  button.textContent = 'Trying it…'
  problem.textContent = ''
  // The names of the fields become the keys of the body: url, key and name. A field left empty
  // goes along as an empty string.
  const reply = await ask<ConnectedModel | ModelRefused>(Object.fromEntries(new FormData(form)))
  button.disabled = false
  button.textContent = 'Connect'
  if (reply?.ok) {
    closeSheet132()
    hideBanner(banner)
    notify20('done', 'The model is connected.')
    return
  }
  // At most five names are listed, so that a server with a long list doesn't flood the form.
  const offered = reply?.models?.length ? ` It offers ${reply.models.slice(0, 5).join(', ')}.` : ''
  problem.textContent = reply ? reply.error + offered : 'Vexora’s own server gave no answer. Try again.'
}

/**
 * Without a body this is a plain GET that asks for the state; with one it is a POST. It doesn't
 * reject when the network fails or the answer isn't JSON, but gives null. The HTTP status isn't
 * looked at, so a refusal arrives as its JSON whatever the status.
 */
async function ask<T>(body?: object): Promise<T | null> {
  const request = body && { method: 'POST', body: JSON.stringify(body) }
  const headers = relayHeaders65({ 'Content-Type': 'application/json' })
  return fetch(`${RELAY65}/model`, { ...request, headers }).then(
    (response) => response.json().catch(() => null),
    () => null,
  )
}
