/*
 * Turns the camera preview of a call on and off, and tells by a line what came of it.
 * startCamera43 asks the browser for a stream, puts it into the shared camera object and sets
 * call.cameraOn43; turnOff takes both back, after a press as well as when a track ends by itself.
 * stopCamera43 lets go of the stream but leaves cameraOn43 as it was, and that flag is what lets
 * startWithCall turn the camera on again.
 */
import { repaint } from '#core/shows'
import { isInApp } from '#voice/call/microphone'
import { call, isLive43, notify43 } from '#voice/call/state'

/** The user sees it, and nobody else: a call carries voices alone. */
export const camera = {
  stream: null as MediaStream | null,
  isStarting: false,
  /** The user, or the site's settings, have said no. */
  isDenied: false,
}

/** It starts with the call where the last one ended with it on. */
export async function startWithCall(): Promise<void> {
  // A browser that can't be asked about the camera gives undefined or null here. Only a plain
  // 'granted' goes on, so this start brings up no permission prompt.
  const asked = navigator.permissions?.query({ name: 'camera' as PermissionName }).catch(() => null)
  if (call.cameraOn43 && (await asked)?.state === 'granted' && isLive43()) await startCamera43(() => {})
}

const lines: Readonly<Record<string, string>> = {
  NotFoundError: 'No camera was found on this device — the call continues with voice only.',
  NotReadableError: 'The camera is in use by another app — the call continues with voice only.',
}
const denied = ['NotAllowedError', 'SecurityError']

/** `tell`: what happens. A call that begins has something else to say. */
export async function startCamera43(tell: (line: string) => void = notify43): Promise<boolean> {
  if (camera.stream) return true
  if (camera.isStarting) return false
  if (!navigator.mediaDevices?.getUserMedia) {
    call.cameraOn43 = false
    tell('Camera is not available here — the call continues with voice only.')
    return false
  }
  camera.isStarting = true
  tell('Starting camera…')
  repaint()
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ video: true })
    // The call may have ended while the user was being asked. The stream isn't in camera yet, so
    // stopCamera43 could not reach it, and its tracks must be stopped here.
    if (!isLive43()) {
      stop(stream)
      return false
    }
    Object.assign(camera, { stream, isDenied: false })
    call.cameraOn43 = true
    // A track fires 'ended' when the device or the permission goes away, but not after its own
    // stop(), so turnOff doesn't set itself off again.
    for (const track of stream.getTracks()) track.addEventListener('ended', turnOff)
    tell('Camera on — preview only, the call stays voice-only.')
    return true
  } catch (error) {
    const { name = '' } = error as Partial<Error>
    call.cameraOn43 = false
    camera.isDenied = denied.includes(name)
    tell(lineFor(name))
    return false
  } finally {
    camera.isStarting = false
    repaint()
  }
}

function lineFor(name: string): string {
  if (!denied.includes(name)) {
    return lines[name] ?? 'Camera permission was not granted — the call continues with voice only.'
  }
  const where = isInApp() ? 'the app settings' : 'this site’s settings'
  return `Camera is blocked — allow it in ${where}, then tap Camera again. The call continues with voice only.`
}

const stop = (stream: MediaStream | null) => stream?.getTracks().forEach((track) => void track.stop())

export function stopCamera43(): void {
  stop(camera.stream)
  camera.stream = null
  repaint()
}

function turnOff(): void {
  call.cameraOn43 = false
  stopCamera43()
}

export async function toggleCamera43(): Promise<void> {
  if (!camera.stream) return void (await startCamera43())
  turnOff()
  notify43('Camera off — the call continues with voice only.')
}

export function shareScreen43(): void {
  notify43('Screen sharing is not carried on a voice call — the call stays voice-only.')
}
