/*
 * Shows the chooser for sharing a chat and carries out what is picked there. One way packs the
 * chat into the link itself, the other asks for a saved link, and both end in handOn, whose answer
 * decides which note the user sees. The chooser stays open while a link is being packed, since a
 * chat too long for one turns the same entry into an export. For a saved link it closes at once,
 * and if none can be made the answer's text is shared instead.
 */
import { toHandOn } from '#chats/messages/answer-text'
import { expiringImageLinks89 } from '#chats/messages/picture-links'
import { shareNote76 } from '#chats/sharing/share-note'
import { canShareInLink, createShareLink76, encodeFragmentShare159, shareTitle76 } from '#chats/sharing/shared-link'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { icon } from '#kit/icons'
import { html, paint } from '#kit/markup'
import { closeMenu, openMenu } from '#kit/menus'
import { onPress } from '#kit/page'
import { setLabel } from '#kit/say-for'
import { handOn } from '#kit/share-sheet'

/** Offers the two ways in which others can get to read the chat. */
export function showShareChooser159(button: HTMLElement, chat: Chat, message: Message, row: HTMLElement): void {
  // Comes before visible() is asked below, so that a button inside the menu closed here is judged
  // by whether it can still be seen.
  closeMenu()
  const chooser = document.createElement('div')
  Object.assign(chooser, { id: 'shareChooser159', className: 'menu share-chooser', role: 'dialog' })
  chooser.setAttribute('aria-labelledby', 'shareTitle159')
  paint(
    chooser,
    html`<div class="share-head"><h2 id="shareTitle159">Share this chat</h2><button type="button" class="icon-button" data-share-close title="Dismiss" aria-label="Dismiss">×</button></div>${
      canShareInLink() &&
      html`<button type="button" data-share-fragment>${icon('link')}Copy link — nothing uploaded</button>`
    }<button type="button" data-share-saved>${icon('web')}Copy link — saved 90 days</button>${
      hasLinks(chat) &&
      html`<button type="button" data-share-revoke>${icon('close')}Take back this chat’s links</button>`
    }<p class="share-about">Whoever has the link can read this chat, without an account.</p>`,
  )
  const shown = visible(button, row)
  onPress(chooser, {
    'data-share-close': closeMenu,
    'data-share-saved': () => {
      closeMenu()
      // The chooser is gone by now, so the outcome is told by a note and by a mark on the button
      // that was in view.
      void guard('Sharing a chat by a saved link', () => shareChatKv159(chat, message, shown, row), undefined)
    },
    'data-share-fragment': (_, entry) => void shareInLink(entry as HTMLButtonElement, chat, message, shown),
    'data-share-revoke': () => {
      closeMenu()
      void late.revokeShareLinks76?.()
    },
    'data-share-export': () => {
      // No entry has this attribute at first. shareInLink gives it to the fragment entry when the
      // chat is too long.
      closeMenu()
      late.exportChatMarkdown159?.(chat.id)
    },
  })
  document.body.append(chooser)
  // Removing the chooser on closing is also what tells shareInLink, through isConnected, that the
  // user has left.
  openMenu(chooser, shown, () => chooser.remove())
  // Picks the first button after the heading, which passes over Dismiss. The saved entry is
  // painted in every case, so there is one to find.
  chooser.querySelector<HTMLElement>('.share-head ~ button')!.focus()
}

/** Whoever has one of them can read the chat. */
function hasLinks({ shareLinks76 = [], sharedLink76 }: Chat): boolean {
  return shareLinks76.length > 0 || Boolean(sharedLink76)
}

/** The button itself may be out of view, behind the one that opens the More menu. */
function visible(button: HTMLElement, row: HTMLElement): HTMLElement {
  // offsetParent is null for an element that isn't displayed. The More button of the row then
  // stands in, or the row itself if it has none.
  return button.offsetParent ? button : (row.querySelector<HTMLElement>('[data-more]') ?? row)
}

async function shareInLink(entry: HTMLButtonElement, chat: Chat, message: Message, button: HTMLElement): Promise<void> {
  // Keeps a second press from starting another encoding while this one runs.
  entry.disabled = true
  setLabel(entry, 'Preparing link…')
  const link = await encodeFragmentShare159(chat)
  // Whoever has closed the chooser meanwhile has thought better of it.
  if (!entry.isConnected) return
  if (!link.ok && link.reason === 'toolong') {
    entry.disabled = false
    // Presses are told apart by attribute, so the old one has to go, or the entry would still
    // stand for making a link.
    delete entry.dataset.shareFragment
    entry.dataset.shareExport = ''
    setLabel(entry, 'Too long. Export instead')
    // A disabled button can't take the focus, so it was enabled above. Returning here leaves the
    // chooser open for the export.
    return entry.focus()
  }
  closeMenu()
  if (link.ok) await shareFragmentUrl159(link.url, chat, message, button)
  else shareNote76('That link could not be made — try the saved link instead.')
}

export async function shareFragmentUrl159(
  url: string,
  chat: Chat,
  _message: Message,
  button: HTMLElement,
): Promise<void> {
  const title = shareTitle76(chat)
  const text = `${title}\n${url}\nNothing was uploaded — the chat is inside the link.`
  // The sheet gets title and address apart, without the line about uploading, which is in the text
  // alone. An outcome other than "copied" or "failed" passes without a note.
  const went = await handOn({ text, sheet: { title, text: title, url }, toApp: true })
  if (went === 'copied') markDone(button, 'Link copied — nothing was uploaded')
  if (went === 'failed') shareNote76(notCopied)
}

const notCopied = 'The link could not be copied — try again.'

export async function shareChatKv159(
  chat: Chat,
  message: Message,
  button: HTMLElement,
  row: HTMLElement,
): Promise<void> {
  const url = await createShareLink76(chat)
  const pictures = await expiringImageLinks89(message, row)
  // With no pictures this is an empty string, and the line below then adds no heading either. One
  // picture a.png gives the heading, a line break and "a.png — " with its address.
  const list = pictures.map((picture) => `\n${picture.name} — ${picture.url}`).join('')
  const files = list && `\nFiles (10-minute download links):${list}`
  // Without a saved link the message that was shared from goes out as text, not the whole chat.
  // The picture links go along in both cases.
  if (!url) return shareText(`${toHandOn(message)}${files}`, button)
  const title = shareTitle76(chat)
  const text = `${title}\n${url}\nLink lives 90 days.${files}`
  const went = await handOn({ text, sheet: { title, text: title, url }, toApp: true })
  if (went === 'copied') markDone(button, 'Link copied — it lives 90 days')
  if (went === 'failed') shareNote76(notCopied)
}

async function shareText(text: string, button: HTMLElement): Promise<void> {
  const went = await handOn({ text, toApp: true })
  // Even a success is explained here, since what went out is not the link that the user asked for.
  if (went === 'handed') shareNote76('Sharing the text instead — the share link could not be created')
  if (went === 'copied') markDone(button, 'Copied to clipboard — the share link could not be created')
  if (went === 'failed') shareNote76('The chat could not be shared — try again.')
}

function markDone(button: HTMLElement, words: string): void {
  button.dataset.went = 'well'
  // Takes the mark off again after 1.2 seconds, while the note stays for at least 2.2.
  setTimeout(() => delete button.dataset.went, 1200)
  shareNote76(words)
}
