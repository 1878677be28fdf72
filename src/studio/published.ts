import { late } from '#core/late'
import { save } from '#core/storage'
import * as selection from '#studio/gallery/selection'
import { genGalleryItems137 } from '#studio/gallery/slots'
import * as view from '#studio/gallery/view'
import * as viewer from '#studio/gallery/viewer'
import * as library from '#studio/library'
import * as run from '#studio/run'
import * as stores from '#studio/stores'
import { genSetSetting134 } from '#studio/studio-screen'

/** The studio and its gallery, for callers from outside. */
export const VexoraGenStudio133 = {
  open(prefill = ''): void {
    if (prefill) stores.genPromptSet139(stores.genSurface133(), prefill)
    late.openSettingsScreen76?.('genStudio133')
  },
  surface: stores.genSurface133,
  pick(id: string): void {
    stores.genActiveSetModel139(stores.genSurface133(), id)
    save()
  },
  picked: stores.genPickedModel133,
  submit: run.genSubmit133,
  settingsFor: stores.genSettingsFor134,
  setSetting: genSetSetting134,
  mediaFor: library.genMediaFor135,
  attachRecord: library.genAttachRecord135,
  applyRole: library.genApplyRole135,
  libraryRefresh: library.genLibraryRefresh135,
  batch: stores.genBatch133,
  runGet: run.genRunGet136,
  galleryItems: genGalleryItems137,
  failureText: run.genFailureText136,
  cancelRun: run.genCancelRun136,
  retryRun: run.genRetryRun136,
  resumeRuns: run.genResumeRuns136,
}

export const VexoraGallery137 = {
  open: (): void => void late.openSettingsScreen76?.('genGallery137'),
  switchView: view.genGallerySwitch137,
  items: view.genGalleryVisible137,
  slots: view.genGallerySlots137,
  pick: selection.genGalleryPick137,
  clear: view.genGalleryClear137,
  favorite: selection.genGalleryFavorite137,
  deleteRuns: selection.genGalleryDelete137,
  restoreDeleted: selection.genGalleryRestoreDeleted137,
  downloadPicked: selection.genGalleryDownloadPicked137,
  viewer: viewer.genGalleryOpenViewer137,
  viewerStep: viewer.genGalleryViewerStep137,
  viewerClose: viewer.genGalleryViewerClose137,
}
