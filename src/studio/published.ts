import { late } from '#core/late'
import * as server from '#studio/ask-server'
import * as library from '#studio/attached-media'
import * as catalogue from '#studio/find-model'
import * as selection from '#studio/gallery/selection'
import { genGalleryItems137 } from '#studio/gallery/slots'
import * as view from '#studio/gallery/view'
import * as viewer from '#studio/gallery/viewer'
import * as assets from '#studio/media-picker'
import * as roles from '#studio/media-roles'
import * as settings from '#studio/model-settings'
import * as models from '#studio/models'
import * as run from '#studio/order'
import * as studio from '#studio/studio-screen'
import * as uploads from '#studio/uploads'
import * as stores from '#studio/what-is-chosen'

/** What can be made and how, for callers from outside. */
export const VexoraGen133 = {
  MODELS: models.GEN_MODELS133,
  IMAGE_ASPECT: models.IMAGE_ASPECT133,
  VIDEO_ASPECT: models.VIDEO_ASPECT133,
  SOUL_ASPECT: models.SOUL_ASPECT133,
  SEEDANCE_ASPECT: models.SEEDANCE_ASPECT133,
  imageModel: models.imageModel133,
  videoModel: models.videoModel133,
  getModel: catalogue.getGenModel133,
  modelsFor: catalogue.genModelsFor133,
  defaultModel: catalogue.genDefaultModel133,
  describe: catalogue.describeGenModel133,
  SETTING_LABELS: settings.GEN_SETTING_LABELS134,
  SETTING_PILL_LABELS: settings.GEN_SETTING_PILL_LABELS134,
  RESOLUTION_PX: settings.GEN_RESOLUTION_PX134,
  COUNT_KEYS: settings.GEN_COUNT_KEYS134,
  ROLE_LABELS: roles.GEN_ROLE_LABELS134,
  ROLE_TAGS: roles.GEN_ROLE_TAGS134,
  ROLE_KINDS: roles.GEN_ROLE_KINDS134,
  ROLE_PLURALS: roles.GEN_ROLE_PLURALS134,
  ROLE_ACCEPT: roles.GEN_ROLE_ACCEPT134,
  settingLabel: settings.settingLabel134,
  settingPillLabel: settings.settingPillLabel134,
  settingValueLabel: settings.settingValueLabel134,
  ratioBox: settings.ratioBox134,
  glyphFor: settings.genGlyphFor134,
  roleLabel: roles.roleLabel134,
  roleAccept: roles.roleAccept134,
  defaultRole: roles.defaultRole134,
  roleCount: roles.roleCount134,
  countSetting: settings.countSetting134,
  countOf: settings.countOf134,
  parseSettings: settings.parseSettings134,
  resolveSettings: settings.resolveGenSettings134,
  resolveSize: settings.resolveGenSize134,
  batchFor: settings.genBatchFor134,
  metaOf: settings.metaOf134,
  formatClock: settings.formatClock134,
  durationBadge: settings.durationBadge134,
  ROLE_SETS: roles.GEN_ROLE_SETS135,
  rolesOf: roles.rolesOf135,
  hasMediaRoles: roles.hasMediaRoles135,
  roleNoun: roles.roleNoun135,
  rolesForFamily: roles.rolesForFamily135,
  sanitizeFilename: uploads.sanitizeFilename135,
  isDeviceId: uploads.isGenDeviceId135,
  uploadPath: uploads.genUploadPath135,
}

/** The studio and its gallery. */
export const VexoraGenStudio133 = {
  open(prefill = ''): void {
    if (prefill) stores.genPromptSet139(stores.genSurface133(), prefill)
    late.openSettingsScreen76?.('genStudio133')
  },
  close: (): void => late.closeSettingsScreen76?.('genStudio133'),
  surface: stores.genSurface133,
  /** One that isn't in the catalogue is refused in the studio, and the picked one stays. */
  pick: studio.genPickModel133,
  picked: stores.genPickedModel133,
  submit: run.genSubmit133,
  submitImage: server.genSubmitImage133,
  submitVideo: server.genSubmitVideo140,
  describe: catalogue.describeGenModel133,
  settingsFor: stores.genSettingsFor134,
  setSetting: studio.genSetSetting134,
  mediaFor: library.genMediaFor135,
  mediaIds: (...of: Parameters<typeof library.genMediaFor135>): string[] =>
    library.genMediaFor135(...of).map(({ recordId }) => recordId),
  attachRecord: library.genAttachRecord135,
  applyRole: library.genApplyRole135,
  openAssets: assets.genOpenAssets135,
  closeAssets: assets.genCloseAssets135,
  libraryRefresh: library.genLibraryRefresh135,
  batch: stores.genBatch133,
  runGet: run.genRunGet136,
  runNew: run.genRunNew136,
  galleryItems: genGalleryItems137,
  runs135: genGalleryItems137,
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
