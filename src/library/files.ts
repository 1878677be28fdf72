/*
 * Carries out what a user can do with one stored file, or with one picture or video made in the
 * gallery. Each deed on a file gets just an id and loads the file from the store when it is
 * pressed; most failures end as a short notice. Which deeds are offered depends on `known`, which
 * has to be filled from the list of files beforehand. Deleting also takes the count of references
 * from there, and hands back a function that restores what was deleted.
 */
import { connectorCall } from '#connectors/ask-service'
import { errLine114 } from '#connectors/failure-in-words'
import { fileForDrive } from '#connectors/file-for-drive'
import { connState76 } from '#connectors/records'
import { isStop } from '#core/guard'
import { dataUrlOf } from '#files/data-url'
import { downloadBlob } from '#files/downloads'
import { fileStore20 } from '#files/store'
import { notify20 } from '#kit/notices'
import { canShareFile } from '#kit/share-sheet'
import type { At } from '#library/what-can-be-done'
import { fileInStore, showStoredFile } from '#memory/stored-file'

const gone = 'That file is no longer saved here.'
const tell = (text: string) => void notify20('action', text)

/**
 * The file may have gone since the list was drawn, so it is looked up at each press. Where the
 * store has none, `act` isn't run and the user is told.
 */
const withFile = (act: (file: File) => unknown) => async (id: string) => {
  const file = await fileInStore(id)
  return file ? act(file) : tell(gone)
}

const download = withFile(async (file) => {
  if (!(await downloadBlob(file, file.name)).ok) tell('This file cannot be downloaded just now.')
})

const share = withFile(async (file) => {
  if (!canShareFile(file)) return tell('This device can’t pass that file on. Download it instead.')
  // The promise also rejects when the user closes the share sheet. What `isStop` recognises
  // therefore gets no notice.
  await navigator.share({ files: [file] }).catch((error) => !isStop(error) && tell('It could not be shared just now.'))
})

const saveToDrive = withFile(async (file) => {
  const sent = await fileForDrive(file)
  if (!sent) return tell('That file is over the 10 MB cap for a Drive upload.')
  const answer = await connectorCall('gdrive', 'uploadFile', { name: file.name, ...sent })
  tell(answer.ok ? 'Saved to Google Drive.' : `Google Drive: ${errLine114(answer)}`)
})

/**
 * A picture goes in as a data URL with a single space for text, anything else as its text. Only
 * the last ending is dropped: "trip.2024.md" gives the name "trip.2024", and its ".md" sets the
 * last argument.
 */
const asPdf = withFile(async (file) => {
  const { makePdf } = await import('#documents/make-pdf')
  const name = file.name.replace(/\.[^.]+$/, '')
  const isPicture = file.type.startsWith('image/')
  const pictures = isPicture ? [dataUrlOf(new Uint8Array(await file.arrayBuffer()), file.type)] : []
  const made = await makePdf(name, isPicture ? ' ' : await file.text(), pictures, /\.md$/i.test(file.name))
  if (!made) return tell('That PDF couldn’t be made just now.')
  await downloadBlob(made.blob, made.filename)
})

/**
 * The ending counts as well, since a file may have no type: "notes.md" with type '' passes,
 * "contract.docx" with type '' doesn't.
 */
const canBePdf = (name: string, type: string) =>
  /^(?:text|image)\//.test(type) || /\.(?:txt|md|csv|json|log)$/i.test(name)

/** Known from the list of files, which has no need to read them. */
export const known = new Map<string, { name: string; type: string; refs: number }>()

export const files: At = {
  open: showStoredFile,
  // A deed that isn't possible here is `false` instead of a function. An id that `known` lacks has
  // neither name nor type, and so gets no PDF.
  deeds(id) {
    const { name = '', type = '' } = known.get(id) ?? {}
    return {
      share: typeof navigator.share === 'function' && (() => share(id)),
      download: () => download(id),
      pdf: canBePdf(name, type) && (() => asPdf(id)),
      drive: connState76('gdrive') === 'connected' && (() => saveToDrive(id)),
    }
  },
  /** For all who refer to it: what is deleted here must not come back with the next look. */
  async remove(id) {
    // Both are read before anything is released, because the way back needs them once the store
    // has let go.
    const [record, whole] = await Promise.all([fileStore20.get(id), fileStore20.fileOf(id)])
    const refs = known.get(id)?.refs ?? 1
    // `refs` only starts the loop. After that the store's own answer counts, and 0 or null ends
    // it.
    for (let left: number | null = refs; left; ) left = await fileStore20.releaseRef(id)
    return async () => {
      if (record) await fileStore20.put(id, { ...record })
      if (whole) await fileStore20.keepFile(id, whole, true)
      // Starts at 1, as `put` already stands for the first reference: with `refs` 2 there is one
      // `addRef`.
      for (let count = 1; count < refs; count += 1) await fileStore20.addRef(id)
    }
  },
}

const gallery = () => Promise.all([import('#studio/gallery/view'), import('#studio/gallery/selection')])

async function madeItem(id: string) {
  const { genGalleryItems137 } = await import('#studio/gallery/slots')
  return genGalleryItems137().find((item) => item.id === id)
}

/** Pictures and videos that were made here. */
export const made: At = {
  async open(id) {
    const [{ genGallerySwitch137 }, { genGalleryOpenViewer137 }] = await Promise.all([
      import('#studio/gallery/view'),
      import('#studio/gallery/viewer'),
      // It brings the styles.
      import('#studio/gallery/screen'),
    ])
    genGallerySwitch137('assets')
    genGalleryOpenViewer137(id)
  },
  deeds: (id) => ({
    async download() {
      const item = await madeItem(id)
      if (item) await (await gallery())[1].downloadItem(item)
    },
  }),
  async remove(id) {
    const item = await madeItem(id)
    // Null where the item is already gone: nothing was deleted, so there is nothing to bring back.
    return item ? (await gallery())[1].genGalleryDelete137([item]) : null
  },
}
