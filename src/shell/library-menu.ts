import { html, paint } from '#kit/markup'
import { closeMenu, openMenu } from '#kit/menus'
import { onPress } from '#kit/page'

/** Something in the Library: a finished build, a file or a space, each with fields of its own. */
export interface LibraryEntry {
  jobId20?: string
  jobId?: string
  workerJobId?: string
  artifactId?: string
  recordId?: string
  id?: string
  updatedAt?: number
  finishedAt?: number
  at?: number
}

/** The same for each record of one build. Empty for an entry that can't be told from others. */
export function canonicalKey(entry: LibraryEntry | null | undefined): string {
  const { jobId20, jobId, workerJobId, artifactId, recordId, id } = entry ?? {}
  const name = String(jobId20 || jobId || workerJobId || artifactId || recordId || id || '')
  const key = name.replace(/^(?:build|job):/i, '')
  return key && `id:${key}`
}

/** A build that both the shelf and the builder know shows once, with what was said of it last. */
export function dedupeEntries<T extends LibraryEntry>(entries: readonly T[]): T[] {
  const places = new Map<string, number>()
  const kept: T[] = []
  for (const entry of Array.isArray(entries) ? entries : []) {
    const key = canonicalKey(entry)
    const place = places.get(key)
    if (!key || place === undefined) places.set(key, kept.push(entry) - 1)
    else if (timeOf(entry) >= timeOf(kept[place]!)) kept[place] = { ...kept[place]!, ...entry }
  }
  return kept
}

function timeOf({ updatedAt, finishedAt, at }: LibraryEntry): number {
  return updatedAt || finishedAt || at || 0
}

export interface LibraryMenuOptions<T> {
  labels?: Readonly<Record<string, string>>
  onAction: (action: string, entry: T, id: string) => void
}

export interface LibraryMenu<T> {
  /** Beside the button, outside the card and the list, which would cut it off. */
  open(button: HTMLElement, entry: T, actions?: readonly string[]): void
  close(): void
  isOpen(): boolean
}

export function createLibraryMenu<T extends LibraryEntry>({
  labels = {},
  onAction,
}: LibraryMenuOptions<T>): LibraryMenu<T> {
  let menu: HTMLElement | null = null
  return {
    open(button, entry, actions = ['pin', 'share', 'download', 'delete']) {
      const opened = document.createElement('div')
      opened.id = 'libMenu105'
      opened.className = 'menu lib-menu105'
      opened.setAttribute('role', 'menu')
      opened.setAttribute('aria-label', 'Library actions')
      paint(
        opened,
        actions.map(
          (action) =>
            html`<button type="button" role="menuitem" data-library-action="${action}">${labels[action] ?? capitalised(action)}</button>`,
        ),
      )
      onPress(opened, {
        'data-library-action': (action) => {
          closeMenu()
          onAction(action, entry, entry.id || entry.jobId || entry.artifactId || '')
        },
      })
      closeMenu()
      document.body.append(opened)
      menu = opened
      const leave = () => {
        opened.remove()
        if (menu === opened) menu = null
      }
      openMenu(opened, button, leave, 'right')
    },
    close: () => void (menu && closeMenu()),
    isOpen: () => menu !== null,
  }
}

function capitalised(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1)
}
