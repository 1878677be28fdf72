import type { IconName } from '#kit/icons'

/** What can be done with an entry besides opening it, in the order of its menu. */
export const deedNames = {
  share: { label: 'Share', icon: 'share' },
  link: { label: 'Copy link', icon: 'link' },
  download: { label: 'Download', icon: 'download' },
  pdf: { label: 'Download as PDF', icon: 'pdf' },
  drive: { label: 'Save to Google Drive', icon: 'external' },
  rename: { label: 'Rename', icon: 'edit' },
  online: { label: 'Put online', icon: 'web' },
  offline: { label: 'Take offline', icon: 'web' },
} as const satisfies Record<string, { label: string; icon: IconName }>

export type DeedName = keyof typeof deedNames

/** Those that can be done now. */
export type Deeds = Partial<Record<DeedName, (() => unknown) | false>>

/** Where an entry lives. Its id is the one that it has there. */
export interface At {
  open(id: string): unknown
  deeds?(id: string): Deeds
  /** Without a question and without a word: whoever calls it has asked, or offers the way back that it gives. */
  remove?(id: string): Promise<(() => unknown) | null>
}
