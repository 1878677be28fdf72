import { shownIn } from '#chats/messages/message-row'
import { findPlace, sharePlace } from '#chats/sharing/share-place'
import { isMadeUp } from '#chats/writing/made-up-address'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { openChat } from '#core/state'
import { notify20 } from '#kit/notices'
import { matches } from '#kit/screen-size'
import { isScreen, settingCalled } from '#kit/settings-table'
import { openLink } from '#render/sealed-frame'
import { openFind103 } from '#shell/find-in-chat'

declare global {
  interface Window {
    VexoraAndroid?: {
      openCustomTab?(address: string): void
      openExternalAuth?(address: string): void
      openExternalPage?(address: string): void
      showKeyboard?(): void
      /** A call is under way: the app stays awake for it. */
      setCallActive?(isActive: boolean): void
    }
  }
}

/** A screen, or a row of Settings, as answers name it. */
const ownPlace = /^vexora:\/\/([a-z-]+)$/i
const connect = /^vexora:\/\/connect\?service=([a-z0-9-]+)$/i

/** On the way down, so that it sees a press before the link's own handlers. */
export function wireLinks(): void {
  document.addEventListener('click', followLink, true)
  // The middle button opens it as well.
  document.addEventListener('auxclick', followLink, true)
}

function isOfModel(link: Element, address: string): boolean {
  const row = link.closest<HTMLElement>('.message, .src-row, .side-answer')
  const shown = row && shownIn.get(row)
  return isMadeUp(address, shown?.chat ?? (row && openChat()), shown?.message)
}

/** What was said before that answer is what somebody else is to read. */
async function shareFrom(link: HTMLElement): Promise<void> {
  const row = link.closest<HTMLElement>('.message')
  const { chat, message } = (row && shownIn.get(row)) ?? {}
  if (!row || !chat || !message) return
  const before = chat.messages.findLast((one) => one.role === 'assistant' && one !== message)
  const { showShareChooser159 } = await import('#chats/sharing/share')
  showShareChooser159(link, chat, before ?? message, row)
}

/** Only the app's own links, and in the Android app the web's, go another way than the browser would take them. */
function followLink(event: MouseEvent): void {
  const link = (event.target as Element | null)?.closest?.<HTMLAnchorElement>('a[href]')
  if (!link || link.hasAttribute('download')) return
  const address = link.getAttribute('href') ?? ''
  const service = connect.exec(address)?.[1]
  if (service) {
    event.preventDefault()
    late.openConnDetail64?.(service)
    return
  }
  if (address === sharePlace) {
    event.preventDefault()
    return void guard('Sharing a chat from its answer', () => shareFrom(link), undefined)
  }
  if (address === findPlace) {
    event.preventDefault()
    openFind103()
    return
  }
  const place = ownPlace.exec(address)?.[1]
  if (place) {
    event.preventDefault()
    const row = settingCalled(place)
    if (isScreen(row)) late.openSettingsScreen76?.(row.id)
    // What a row does is pressed there: a model may have written the link.
    else late.openSettings76?.(row?.title)
    return
  }
  // As the browser reads it: "//evil.example" is no place of this site.
  const target = URL.canParse(address, location.href) ? new URL(address, location.href) : null
  if (!target || !/^https?:$/.test(target.protocol)) return
  if (isOfModel(link, target.href)) {
    event.preventDefault()
    return void openLink(target.href)
  }
  if (target.origin === location.origin || !isAndroidApp()) return
  event.preventDefault()
  const openCustomTab = window.VexoraAndroid?.openCustomTab
  // Citations and the browser's own pages leave the app; anything else opens over the chat.
  if (openCustomTab && !link.closest('#browserWorkspace, .src-row')) window.VexoraAndroid!.openCustomTab!(target.href)
  else location.href = intentFor(target)
}

/** Android opens the page itself where no app takes the intent. */
export function intentFor({ host, pathname, search, protocol, href }: URL): string {
  const parts = [
    `scheme=${protocol.replace(':', '')}`,
    'action=android.intent.action.VIEW',
    'category=android.intent.category.BROWSABLE',
    `S.browser_fallback_url=${encodeURIComponent(href)}`,
    'end',
  ]
  return `intent://${host}${pathname}${search}#Intent;${parts.join(';')}`
}

/** Opens a page in the reader of the Android app. */
export function openVexoraBrowser(text: string): boolean {
  const address = URL.canParse(text) ? new URL(text) : null
  if (!address || !/^https?:$/.test(address.protocol)) return false
  if (!window.VexoraAndroid?.openCustomTab) {
    notify20('fail', 'The in-app browser is not in this version of the app — update Vexora to use it.')
    return false
  }
  location.href = `vexora://browser?url=${encodeURIComponent(address.href)}`
  return true
}

function isAndroidApp(): boolean {
  const installed = matches('(display-mode: standalone)') || (navigator as { standalone?: boolean }).standalone === true
  return installed && /android/i.test(navigator.userAgent)
}
