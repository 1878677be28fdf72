import { isStop } from '#core/guard'
import { copyText } from '#kit/clipboard'

declare global {
  interface Window {
    /** The Android app around the page. */
    __vexoraShare?: { shareText?(text: string): void }
  }
}

export interface Handing {
  /** For the clipboard, and for the app around the page. */
  text: string
  /** For the device's share sheet, where that is to get something else. */
  sheet?: ShareData
  /** Whether the app around the page may take it. */
  toApp?: boolean
}

/** "handed" over to somebody else, who tells the user more; "cancelled" by the user; "copied" where nobody takes it. */
export type HandedOn = 'handed' | 'cancelled' | 'copied' | 'failed'

/** Gives a text to whatever on this device passes texts on. What is said of it is up to the caller. */
export async function handOn({ text, sheet = { text }, toApp }: Handing): Promise<HandedOn> {
  if (toApp && giveToApp(text)) return 'handed'
  if (typeof navigator.share === 'function') {
    try {
      await navigator.share(sheet)
      return 'handed'
    } catch (error) {
      if (isStop(error)) return 'cancelled'
    }
  }
  return (await copyText(text)) ? 'copied' : 'failed'
}

function giveToApp(text: string): boolean {
  const app = window.__vexoraShare
  if (typeof app?.shareText !== 'function') return false
  try {
    app.shareText(text)
    return true
  } catch {
    return false
  }
}

/** Whether the device's share sheet takes this file. */
export function canShareFile(file: File): boolean {
  try {
    return navigator.canShare?.({ files: [file] }) === true
  } catch {
    return false
  }
}
