/*
 * Hands image-editing requests to adapters and keeps unfit ones from reaching them. Operations
 * that differ only in name come from tasksOf; the others are single tasks with their own checks,
 * messages or fixed terms. A refuses check runs before the adapter is looked up, so unfit input
 * gets the same answer whether or not an adapter is wired.
 */
import { publicAddress } from '#operations/kit/address'
import { invalid, mostText, outOfScope, taskOf, tasksOf, text } from '#operations/media/frame'

export const editing = {
  ...tasksOf('imageEditing', 'The relay-side image-editing route is not verified.', [
    'upscaleImageInChatR12',
    'eraseOrInpaintImageMaskR12',
    'outpaintImageCanvasR12',
    'outpaintImageRegionR12',
    'searchAndReplaceImageObjectR12',
    'removeOrReplaceImageObjectR12',
    'searchAndRecolourNamedImageObjectR12',
    'replaceImageBackgroundAndRelightR12',
    'controlGuidedImageGenerationR12',
    'decomposeImageIntoEditableRgbaLayersR12',
    'transferMaterialBetweenImagesR12',
    'restorePhotoOrVideoR12',
    'synthesiseNovelViewFromPhotoR12',
    'editImageWithPromptAndReferencesR12',
    'editMultipleImagesTogetherR12',
  ]),
  ...tasksOf('layeredImage', 'The editable-layer adapter is not wired.', [
    'decomposeImageIntoLayersR12',
    'editIndividualImageLayersR12',
  ]),

  selectImageObjectByNameR12: taskOf({
    adapter: 'imageEditing',
    operation: 'select-non-person-object-by-name',
    needs: 'A non-person object name is required.',
    refuses: ({ objectName }) => {
      // The name is read as far as an ordinary text is handed on to this adapter. With a shorter
      // cut, a word near the end could escape the check below and still be sent.
      const name = text(objectName, mostText)
      if (!name) return invalid('A non-person object name is required.')
      // The pattern matches anywhere and in any case, so 'Faces' is out of scope, and so is
      // 'surface', which contains 'face'.
      return /person|people|human|face|identity|biometric/i.test(name)
        ? outOfScope('Person/face selection and identification are excluded.')
        : null
    },
    terms: { scope: 'non-person-object-segmentation-only' },
  }),

  restoreFaceRegionInImageR12: taskOf({
    adapter: 'imageEditing',
    operation: 'restore-face-pixels-without-identification',
    needs: 'An image restoration request is required.',
    terms: { operationScope: 'pixel-enhancement-only', identityRecognition: false, identityMatching: false },
  }),

  removeImageBackgroundR12: taskOf({
    adapter: 'backgroundRemoval',
    operation: 'remove-image-background-deferred-in-photo-editor',
    needs: 'An image editing request is required.',
    absent: 'Background removal is deferred in the local photo editor, and no adapter for it exists.',
  }),

  exportImageLayersAsArtifactsR12: taskOf({
    adapter: 'buildArtifactDownload',
    operation: 'export-image-layers-as-build-artifact',
    needs: 'Choose PSD, PPTX or ZIP export.',
    // Lowercasing serves the comparison only, as the request is built from the input afterwards.
    // 'PPTX' passes, 'pptx-file' doesn't, because the whole text must match.
    refuses: ({ format }) =>
      ['psd', 'pptx', 'zip'].includes(text(format).toLowerCase()) ? null : invalid('Choose PSD, PPTX or ZIP export.'),
    absent: 'An artifact-download adapter for a build job and a requested path must be provided.',
  }),

  requestRelaySideRemoteImageProxyR12: taskOf({
    adapter: 'imageProxy',
    operation: 'relay-side-image-resize-and-convert',
    needs: 'A remote HTTPS image URL is required for relay-side proxying.',
    // An address that publicAddress turns down ends as invalid-input, for example a loopback
    // address, even over HTTPS.
    refuses: ({ sourceUrl }) =>
      publicAddress(sourceUrl) ? null : invalid('A remote HTTPS image URL is required for relay-side proxying.'),
    absent: 'The relay-side image proxy contract is not wired.',
  }),
}
