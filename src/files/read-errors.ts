/*
 * Turns the reason codes of failed reading into words, with one general sentence for a missing or
 * unknown code, and holds the ready-made result that read falls back on when reading throws.
 */
import type { Found } from '#files/attachment'

/** Why a file could not be read, in words for the user and for the model. */
const readErrors: Readonly<Record<string, string>> = {
  'heic-unreadable': 'this photo format cannot be read on this device — send it as JPG or PNG',
  'binary-file': 'known binary format — not readable as text',
  'binary-content': 'contents do not look like readable text',
  'empty-file': 'the file is empty',
  'empty-unknown-file': 'the file is empty and has no recognised name',
  'invalid-file': 'the file could not be opened',
  locked: 'it needs a password — attach it again, and type that when you are asked for it',
  'read-failed': 'the file could not be read',
}

export function vxReadErrorText20(reason?: string | null): string {
  // Only own keys count: "constructor" would otherwise find an inherited function instead of a
  // text.
  return (reason && Object.hasOwn(readErrors, reason) && readErrors[reason]) || 'contents could not be read'
}

export const notReadYet = 'This file type is not read yet — only the file name is kept.'

export const couldNotRead: Found = { status: 'error', error: 'could not be read' }
