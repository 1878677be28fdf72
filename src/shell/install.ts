import { repaint } from '#core/shows'
import { findId } from '#kit/page'

/** The browser's own banner is held back until the user asks for it. */
interface InstallPrompt extends Event {
  prompt(): Promise<void>
  userChoice: Promise<unknown>
}

/** Where the page has one. */
const button = 'installAppBtn93'
let held: InstallPrompt | null = null

// At once: the browser makes its offer once, and that may be before the page is ready.
window.addEventListener('beforeinstallprompt', (event) => {
  event.preventDefault()
  held = event as InstallPrompt
  revealInstallButtons93()
})
window.addEventListener('appinstalled', () => {
  held = null
  revealInstallButtons93()
})

export function wireInstall(): void {
  revealInstallButtons93()
  findId(button)?.addEventListener('click', () => void promptInstall93())
}

export function canInstall(): boolean {
  return held !== null
}

export function revealInstallButtons93(): void {
  findId(button)?.toggleAttribute('hidden', !held)
  repaint()
}

/** A prompt can be shown once; the browser offers another when it sees fit. False when there is none. */
export async function promptInstall93(): Promise<boolean> {
  const prompt = held
  if (!prompt) return false
  held = null
  try {
    await prompt.prompt()
    await prompt.userChoice
  } catch {
    // Dismissed, which is an answer too.
  }
  revealInstallButtons93()
  return true
}
