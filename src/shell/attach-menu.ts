import { late } from '#core/late'
import { closeMenu } from '#kit/menus'
import { isModalOpen177 } from '#kit/modals'
import { notify20 } from '#kit/notices'
import { byId, onPress } from '#kit/page'
import { matches } from '#kit/screen-size'
import { openAbove } from '#shell/composer-menu'
import { watchPicker } from '#shell/pickers'

declare global {
  interface Window {
    /** The Android app asks for the camera itself. */
    VexoCameraBridge?: { requestCameraChooser?(): void; clearCameraChooser?(): void }
  }
}

/** By the kind that a row of the menu asks for. */
const inputs: Record<string, string> = {
  cam: 'camInput55',
  img: 'imgInput55',
  file: 'fileInput',
  folder: 'folderInput55',
}
const mostOfFolder = 100

/** All the ways in which a file reaches the composer end in one. */
export function wireAttachMenu(): void {
  const { handleFiles } = late
  if (!handleFiles) return
  const menu = byId('attachMenu55')
  openAbove(byId('attachBtn'), menu)
  onPress(menu, { 'data-att': pick })
  const camera = menu.querySelector<HTMLElement>('[data-att="cam"]')!
  camera.hidden = matches('(any-pointer: fine)') && !matches('(any-pointer: coarse)')
  for (const id of Object.values(inputs)) {
    const input = byId<HTMLInputElement>(id)
    input.addEventListener('change', async () => {
      const files = Array.from(input.files ?? [])
      try {
        if (files.length > 0) await handleFiles(files, { maxFiles: id === inputs.folder ? mostOfFolder : 0 })
      } finally {
        // The same file may be chosen again.
        input.value = ''
      }
    })
  }
  wireDrop(handleFiles)
}

function pick(kind: string): void {
  closeMenu()
  const app = window.VexoCameraBridge
  if (kind === 'cam') {
    if (app?.requestCameraChooser) app.requestCameraChooser()
    else openCamera()
    return
  }
  // A wish for the camera that was left over would turn this choice into a photo.
  if (app?.requestCameraChooser) app.clearCameraChooser?.()
  byId(inputs[kind] ?? 'fileInput').click()
}

function openCamera(): void {
  const camera = byId<HTMLInputElement>('camInput55')
  camera.click()
  watchPicker(camera, () => {
    notify20('action', "Camera isn't available here — choose a photo instead.")
    byId('imgInput55').click()
  })
}

/** Files may be dropped anywhere: beside the composer, the browser would open them in the place of the page. */
function wireDrop(handleFiles: (files: File[]) => Promise<void>): void {
  const area = document.querySelector<HTMLElement>('.input-area')!
  const follow = (type: 'dragover' | 'dragleave' | 'drop', isOver: boolean) =>
    document.addEventListener(type, (event) => {
      const { dataTransfer, relatedTarget } = event
      if (!dataTransfer?.types.includes('Files')) return
      event.preventDefault()
      // From one part of the page to another, the files are still over it.
      if (type === 'dragleave' && relatedTarget) return
      area.classList.toggle('drop', isOver && !isModalOpen177())
      if (type === 'drop' && !isModalOpen177()) void take(dataTransfer)
    })
  follow('dragover', true)
  follow('dragleave', false)
  follow('drop', false)

  async function take({ files, items }: DataTransfer): Promise<void> {
    const folders = Array.from(items ?? [], (item) => item.webkitGetAsEntry?.()?.isDirectory)
    const given = Array.from(files).filter((_, place) => !folders[place])
    if (given.length < files.length) notify20('action', 'To send a whole folder, pack it into a ZIP first.')
    if (given.length > 0) await handleFiles(given)
  }
}
