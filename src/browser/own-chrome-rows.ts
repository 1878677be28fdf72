/*
 * Builds the settings rows with which a user links their own Chrome by the ID of its extension,
 * and handles the presses in those rows. The ID lives in `state` and is saved, while `view` holds
 * the passing texts: how the connection stands and what was wrong with an ID. Saving and removing
 * both go through `link`, which stores the ID and then asks the extension through `askOwnChrome`.
 * The rows read `view` when they are built, so a new connection line needs a `repaint`.
 */
import { myChromeLine19 } from '#browser/chrome/tabs-in-use'
import { runBrowserCheck22 } from '#browser/connection-check'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { isDesktop19 } from '#kit/screen-size'
import { actionRow, settingGroup, textRow } from '#kit/setting-rows'
import { extensionId } from '#rules/pages/chrome-extension'

const title = 'My Chrome extension ID'

/** Where the user's own Chrome is linked. */
export function ownChromeRows(): Markup | null {
  if (!isDesktop19()) {
    const about =
      "My Chrome needs desktop Chrome — Chrome on phones can't run extensions. Browser work here runs in Vexora’s browser instead."
    return settingGroup('My Chrome', [textRow({ title: 'Not on this device', about })])
  }
  const { myChromeExtId19: id } = state
  // An empty ID counts as none: `unlinkChrome` stores '', and the form takes the place of the two
  // rows.
  if (id) {
    return settingGroup(title, [
      textRow({ title: id, about: view.line }),
      actionRow({ title: 'Remove extension ID', press: 'unlinkChrome', isDanger: true }),
    ])
  }
  return html`<form class="setting-form" data-key="my-chrome" data-submit="linkChrome" novalidate>
    <h2>${title}</h2>
    <p>Open the extension in your Chrome, copy its ID from the extensions page, and paste it here. It is 32 lowercase letters. It never leaves this device.</p>
    <label class="field">ID
      <input class="input" name="chromeId" placeholder="32 lowercase letters" autocomplete="off" autocapitalize="off" spellcheck="false" />
    </label>
    <p class="field-error" role="alert">${view.problem}</p>
    <div><button class="button primary">Save extension ID</button></div>
  </form>`
}

const view = { line: '', problem: '' }

/** Asks the extension how it stands. Its answer comes when it comes. */
export async function askOwnChrome(meanwhile: string = 'Checking the connection…'): Promise<void> {
  if (!state.myChromeExtId19 || !isDesktop19()) return
  view.line = meanwhile
  repaint()
  // A failed call becomes a line of text, so callers get no rejection from it and the waiting text
  // doesn't stay.
  view.line = await myChromeLine19().catch(() => 'Extension not responding.')
  repaint()
}

export const ownChromePresses = {
  async linkChrome(_: string, form: HTMLElement): Promise<void> {
    const id = extensionId(String(new FormData(form as HTMLFormElement).get('chromeId')))
    view.problem = id
      ? ''
      : "That ID doesn't look right — it should be 32 lowercase letters, copied from the extension on the extensions page."
    // A refused ID leaves the saved state as it was, and just the problem text changes.
    if (id) await link(id)
  },
  async unlinkChrome(): Promise<void> {
    await link('')
    notify20('done', 'Saved — no extension ID set.')
  },
  /** “Check connection”: an ID that was only typed is saved first, since that is what the user wants to have checked. */
  async check(): Promise<void> {
    // The form is drawn only while no ID is saved, so finding it with text in it means an ID that
    // was typed and not yet stored.
    const form = document.querySelector<HTMLFormElement>('[data-submit=linkChrome]')
    if (form && new FormData(form).get('chromeId')) await ownChromePresses.linkChrome('', form)
    else await runBrowserCheck22()
  },
}

/**
 * The ID has to be in `state` before `askOwnChrome` runs, since that returns at once without one.
 * The old line is cleared first, as it spoke of the ID before.
 */
async function link(id: string): Promise<void> {
  view.line = ''
  state.myChromeExtId19 = id
  save()
  late.syncMyChrome19?.()
  if (id) late.mcCheckInstalled19?.()
  await askOwnChrome('Saved. Checking the connection…')
}
