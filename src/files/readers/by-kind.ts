import type { Reader } from '#files/readers/reader'

/** What a file is to the app. `#files/kinds` tells it by name, type and first bytes. */
export type Kind =
  | 'image'
  | 'video'
  | 'pdf'
  | 'docx'
  | 'zip'
  | 'archive-unsupported'
  | 'pptx'
  | 'xlsx'
  | 'legacy-unsupported'
  | 'csv'
  | 'audio'
  | 'text'
  | 'unsupported'

/** Each is loaded with the first file of its kind. A kind without a reader is kept by name, and its tile says so. */
export const readers: Partial<Record<Kind, () => Promise<Reader>>> = {
  text: async () => (await import('#files/readers/text')).readText,
  csv: async () => (await import('#files/readers/text')).readCsv,
  image: async () => (await import('#files/readers/picture')).readPicture,
  video: async () => (await import('#files/readers/media')).readVideo,
  audio: async () => (await import('#files/readers/media')).readAudio,
  pdf: async () => (await import('#files/readers/pdf')).readPdf,
  docx: async () => (await import('#files/readers/office')).readWord,
  pptx: async () => (await import('#files/readers/office')).readSlides,
  xlsx: async () => (await import('#files/readers/office')).readSheets,
  'legacy-unsupported': async () => (await import('#files/readers/office')).readFormer,
  zip: async () => (await import('#files/readers/zip')).readArchive,
}
