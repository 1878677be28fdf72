import { isRecord, text } from '#core/readers'
import { downloadFile } from '#files/downloads'

const endings: Readonly<Record<string, string>> = {
  'application/pdf': '.pdf',
  'image/png': '.png',
  'image/jpeg': '.jpg',
  'image/gif': '.gif',
  'text/plain': '.txt',
  'text/csv': '.csv',
  'application/json': '.json',
  'application/zip': '.zip',
}

/** Gives the user a file that a service has sent in base64. False when there is nothing in it that can be saved. */
export function saveConnectorDownload128(base64: string, type?: string, name?: string): boolean {
  if (!base64) return false
  try {
    const bytes = Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0))
    const file = new Blob([bytes], { type: type || 'application/octet-stream' })
    downloadFile(file, fileName(name?.trim() || 'download', type))
    return true
  } catch {
    return false
  }
}

function fileName(name: string, type = ''): string {
  const essence = type.split(';')[0]!.trim()
  return name.includes('.') || !Object.hasOwn(endings, essence) ? name : name + endings[essence]
}

/**
 * Saves the file, or the map, that came with the answer to an operation. Only for operations that the user has asked for
 * and sees the result of: what is read again to prove a change downloads nothing.
 */
export function saveAnswered(answer: unknown, parameters: Readonly<Record<string, unknown>>): boolean {
  if (!isRecord(answer) || answer.ok === false || !isRecord(answer.result)) return false
  const { result } = answer
  const file = typeof result.base64 === 'string' ? result : isRecord(result.map) ? result.map : {}
  const lastStep = text(parameters.path)?.split('/').at(-1)
  return saveConnectorDownload128(text(file.base64) ?? '', text(file.mime), text(file.name)?.trim() || lastStep)
}

const googleApps = {
  'application/vnd.google-apps.document': { app: 'docs', name: 'Google Docs' },
  'application/vnd.google-apps.spreadsheet': { app: 'sheets', name: 'Google Sheets' },
  'application/vnd.google-apps.presentation': { app: 'slides', name: 'Google Slides' },
} as const

/** The app in which such a file lives: it is no file that could be downloaded or replaced. Null for ordinary ones. */
export function routeGoogleNative128(type: unknown): { app: string; name: string } | null {
  return Object.hasOwn(googleApps, String(type)) ? googleApps[type as keyof typeof googleApps] : null
}
