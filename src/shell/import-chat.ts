/*
 * Imports a shared chat from a file or, failing that, from a pasted link. importChat opens the
 * picker; the listeners set by wireImport take over when a file is chosen or the picker is
 * cancelled, and a picker that did not open leads to the link sheet as well. Both kinds of import
 * end in tell, which reports failures.
 */
import { type Imported, importChatFile129, importChatUrl129 } from '#chats/sharing/import'
import { promptSheet176 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { byId } from '#kit/page'
import { watchPicker } from '#shell/pickers'

const picker = () => byId<HTMLInputElement>('importChatFile129')

/** A chat from a file; whoever has none pastes a link instead. */
export function importChat(): void {
  const input = picker()
  input.click()
  watchPicker(input, () => {
    notify20('action', 'The file picker did not open — paste a shared chat link instead.')
    void askForLink(input)
  })
}

export function wireImport(): void {
  const input = picker()
  input.addEventListener('cancel', () => void askForLink())
  input.addEventListener('change', async () => {
    const [file] = input.files ?? []
    if (file) await tell(importChatFile129(file), 'That file could not be imported.')
    // The same file may be chosen again.
    input.value = ''
  })
}

/**
 * Given an input, the sheet also has a button to try the picker again; after a cancel it asks for
 * the link alone.
 */
async function askForLink(input?: HTMLInputElement): Promise<void> {
  const link = await promptSheet176('Import a shared chat', {
    label: 'Paste a shared chat link to import it.',
    placeholder: 'https://…/share/…',
    confirmLabel: 'Import',
    maxlength: 500,
    ariaLabel: 'Shared chat link',
    requireNonEmpty: true,
    emptyMessage: 'Paste a link first',
    ...(input && { fileButtonLabel: 'Choose a file', onFileButton: () => input.click() }),
  })
  if (link?.trim()) await tell(importChatUrl129(link), 'That link could not be imported.')
}

/** The opened chat speaks for itself; only a failure needs words. */
async function tell(importing: Promise<Imported>, otherwise: string): Promise<void> {
  // A rejection takes the shape of a refused import, so one check covers both.
  const imported = await importing.catch(() => ({ ok: false, error: otherwise }) as const)
  if (!imported.ok) notify20('fail', imported.error || otherwise)
}
