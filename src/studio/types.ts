// The forms that making, studio and gallery share.

export type Surface = 'image' | 'video'
export type MediaRole = 'start' | 'end' | 'reference' | 'video' | 'audio'
export type MediaKind = 'image' | 'video' | 'audio'

export type SettingField =
  | { type: 'enum'; values: string[]; default: string }
  | { type: 'range'; min: number; max: number; step?: number; default: number }
  | { type: 'boolean'; default: boolean }

export type SettingValue = string | number | boolean
/** What is chosen for a model, by the keys that it declares. */
export type SettingValues = Record<string, SettingValue>

export interface Size {
  width: number
  height: number
}

/** A model of the catalogue. `roles` says what media it takes, and how many of each. */
export interface GenModel {
  id: string
  surface: Surface
  label: string
  roles: Partial<Record<MediaRole, number>>
  settings: Record<string, SettingField>
  /** What it can start from, with the route of the platform for it. */
  paths: Partial<Record<'text' | 'image' | 'firstLast' | 'reference' | 'video', string>>
  aspectFamily: 'IMAGE_ASPECT' | 'VIDEO_ASPECT' | 'SOUL_ASPECT' | 'SEEDANCE_ASPECT'
  submitSize: Size
}

export interface GenerationChoice {
  imageModel: string
  /** Empty: none was picked yet. */
  videoModel: string
  surface: Surface
  batch: number
}

/** A file that is attached to a role in the studio. `name` and `kind` show it before the library is loaded. */
export interface MediaEntry {
  id: string
  role: MediaRole
  /** Of the record in the uploads library, which has the bytes. */
  recordId: string
  name: string
  kind: MediaKind
}

/** A file of the uploads library. */
export interface LibraryRecord {
  id: string
  /** Good until the file is removed or the page closes. */
  url: string
  kind: MediaKind
  name: string
  createdAt: number
  path: string
  size: number
}

export type RowStatus = 'running' | 'completed' | 'failed' | 'nsfw' | 'canceled'

/** One result of a run. */
export interface RunRow {
  id: string
  offset: number
  url: string
  status: RowStatus
  error: string
  favorite: boolean
}

/** One press of Generate. */
export interface RunRecord {
  id: string
  model: string
  surface: '' | Surface
  prompt: string
  settings: SettingValues
  media: { role: string; recordId: string }[]
  createdAt: number
  deadline: number
  status: 'running' | 'completed' | 'failed'
  cancelUrl: string
  rows: RunRow[]
  kind: Surface
  /** Width and height, as "16 / 9". */
  ratio: string
  meta: string
  art: string
  modelLabel: string
  requestId: string
  count: number
  /** By which the server knows it: each of its results is the same order, however often it is sent. */
  order: string
  /** Where its results are posted. Empty: nowhere. */
  chatId: string
  /** The message that waits for the result, if one does. */
  messageKey: string
  /** It belongs to a temporary chat: neither the gallery nor the next page knows of it. */
  isTemporary?: boolean | undefined
}

/** A finished result, as the gallery and the assets picker show it. */
export interface GalleryItem {
  id: string
  runId: string
  offset: number
  url: string
  prompt: string
  model: string
  settings: SettingValues
  surface: Surface
  kind: Surface
  createdAt: number
  status: Exclude<RowStatus, 'running'>
  error: string
  favorite: boolean
  index: number
  art: string
  meta: string
  ratio: string
  modelLabel: string
}

/** What the user has ordered, as it stood at the press. */
export interface AppPlane {
  model: string
  surface: Surface
  prompt: string
  settings: SettingValues
  media: { role: string; recordId: string }[]
  createdAt: number
}

/** What the relay receives: files are links that it serves itself. */
export interface GenerationPlane {
  model: string
  prompt: { text: string }
  media: Partial<Record<MediaRole, { recordId: string; url?: string }[]>>
  settings: Record<string, unknown>
  /** The server need not keep the result for long. */
  isTemporary?: boolean | undefined
}
