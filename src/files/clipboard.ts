import { composerField, isAllTyped, noteBrought, noteInserted } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { fileFrom } from '#files/blobs'

/** Pasted files and pictures become attachments; pasted text stays text. The page needs this once, or each would come twice. */
export function watchClipboard(): void {
  for (const type of ['copy', 'cut', 'dragstart']) document.addEventListener(type, noteOwn, true)
  document.addEventListener('drop', (event) => take(event.dataTransfer), true)
  document.addEventListener('beforeinput', hearKeyboard, true)
  document.addEventListener('paste', (event) => {
    const files = guard('Taking pasted files', () => filesOf(event.clipboardData), [])
    if (files.length === 0) return take(event.clipboardData)
    event.preventDefault()
    void guard('Attaching pasted files', async () => void (await late.handleFiles?.(files)), undefined)
  })
}

/**
 * The keyboards of phones have a clipboard of their own, and insert what a camera has read: no paste tells of that. What is dictated grows in a
 * composition, or is written anew with each word.
 */
function hearKeyboard({ inputType, data, isComposing, target }: InputEvent): void {
  const { value = '' } = target as Partial<HTMLTextAreaElement>
  const begins = (data ?? '').trim().slice(0, 8)
  const isNew = inputType === 'insertText' && !isComposing && ![before, value].some((text) => text.includes(begins))
  before = value
  if (isNew && data && data !== own) noteInserted(data)
}
let before = ''

/** What the user has just taken out of their own message. */
let own = ''

function noteOwn(): void {
  const { value = '', selectionStart, selectionEnd } = composerField() ?? {}
  const isThere = document.activeElement === composerField()
  const text = isThere ? value.slice(selectionStart ?? 0, selectionEnd ?? 0) : ''
  own = isAllTyped(text) ? text : ''
}

/** Whoever moves a sentence to another place has still written it. */
function take(data: DataTransfer | null): void {
  const text = (data?.getData('text/plain') ?? '').replaceAll('\r', '')
  if (text !== own) noteBrought(text)
}

function filesOf(data: DataTransfer | null): File[] {
  if (!data) return []
  const listed = Array.from(data.files)
  const files = listed.length > 0 ? listed : Array.from(data.items).flatMap((item) => item.getAsFile() ?? [])
  if (files.length > 0) return files.map(named)
  const [, address] = /<img\b[^>]*?\ssrc="(data:image\/[^"]+)"/i.exec(data.getData('text/html')) ?? []
  const picture = address && fileFrom(address, '')
  return picture ? [new File([picture], `pasted-${Date.now()}${endingOf(picture.type, '.jpg')}`, picture)] : []
}

function named(file: File, place: number): File {
  if (file.name) return file
  const type = file.type || 'application/octet-stream'
  return new File([file], `pasted-${place + 1}-${Date.now()}${endingOf(type, '.bin')}`, { type })
}

function endingOf(type: string, otherwise: string): string {
  const kind = ['png', 'jpeg', 'webp', 'gif'].find((one) => type.includes(one))
  if (kind === 'jpeg') return '.jpg'
  return kind ? `.${kind}` : otherwise
}
