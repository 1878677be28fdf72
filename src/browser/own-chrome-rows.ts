import { late } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { isDesktop19 } from '#kit/media'
import { paintScreen } from '#kit/screen'
import { actionRow, settingGroup, textRow } from '#kit/setting-rows'
import { extensionId } from '#rules/chrome-extension'

/** Where the user's own Chrome is linked. */
export function ownChromeRows(): Markup | null {
  if (!isDesktop19()) {
    const about = "Chrome on phones can't run extensions. Pages open in the browser beside the chat instead."
    return settingGroup('My Chrome', [textRow({ title: 'Needs Chrome on a computer', about })])
  }
  const about =
    'Vexora works in the Chrome that you have open, with your tabs and sign-ins, when you ask for “my Chrome”.'
  if (state.myChromeExtId19) {
    return settingGroup(
      'My Chrome',
      [
        textRow({ title: 'Linked', about: view.line }),
        actionRow({ title: 'Unlink', press: 'unlinkChrome', isDanger: true }),
      ],
      about,
    )
  }
  return html`<form class="setting-form" data-key="my-chrome" data-submit="linkChrome" novalidate>
    <h2>My Chrome</h2>
    <p>${about}</p>
    <label class="field">Extension ID
      <input class="input" name="chromeId" placeholder="32 lowercase letters" autocomplete="off" autocapitalize="off" spellcheck="false" />
      <small>It stands beside Vexora in your Chrome’s list of extensions, and never leaves this device.</small>
    </label>
    <p class="field-error" role="alert">${view.problem}</p>
    <div><button class="button primary">Link</button></div>
  </form>`
}

const view = { line: '', problem: '' }

/** Asks the extension how it stands. Its answer comes when it comes. */
export async function askOwnChrome(): Promise<void> {
  if (!state.myChromeExtId19 || !isDesktop19()) return
  view.line = 'Checking the connection…'
  paintScreen('settings-browser')
  view.line = await late.myChromeLine19().catch(() => 'The extension doesn’t answer.')
  paintScreen('settings-browser')
}

export const ownChromePresses = {
  async linkChrome(_: string, form: HTMLElement): Promise<void> {
    const id = extensionId(String(new FormData(form as HTMLFormElement).get('chromeId')))
    view.problem = id ? '' : 'An ID is 32 lowercase letters. Copy it from the list of extensions.'
    if (id) await link(id)
  },
  unlinkChrome: () => link(''),
}

async function link(id: string): Promise<void> {
  view.line = ''
  state.myChromeExtId19 = id
  save()
  late.syncMyChrome19?.()
  if (id) late.mcCheckInstalled19?.()
  await askOwnChrome()
}
