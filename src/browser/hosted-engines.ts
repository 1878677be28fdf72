import { isRecord } from '#core/readers'
import { listOf } from '#rules/record'
import { textOf } from '#rules/text'

type Session = 'release' | 'debug'
const ofSession = (what: Session) => (sessionId?: string) => ({
  path: `/browserbase/session/${what}` as const,
  body: { sessionId: textOf(sessionId) },
})

/** The nearest one first: San Francisco, London, Amsterdam. Another is asked only when one can't be reached. */
const regions = ['sfo', 'lon', 'ams'].map((region) => `production-${region}.browserless.io`)

/** What is asked of browsers that somebody else hosts, and how their answers are read. Nothing is sent from here. */
export const VexoraEngines107 = {
  bbProjectsReq107: () => ({ path: '/browserbase/projects' as const, body: {} }),
  bbReleaseReq107: ofSession('release'),
  bbDebugReq107: ofSession('debug'),
  parseBbProjects107(answer: unknown): { id: string; name: string }[] | null {
    const found = isRecord(answer) && Array.isArray(answer.projects) ? answer.projects : answer
    if (!Array.isArray(found)) return null
    return found.filter(isRecord).flatMap(({ id, name }) => (id ? [{ id: textOf(id), name: textOf(name || id) }] : []))
  },
  parseBbDebug107(answer: unknown): { debuggerUrl: string } | null {
    if (!isRecord(answer)) return null
    const debuggerUrl = textOf(answer.debuggerUrl || answer.debuggerFullscreenUrl || answer.liveViewUrl)
    return debuggerUrl ? { debuggerUrl } : null
  },
  parseBbRelease107: (answer: unknown) => ({
    ok: isRecord(answer) && (answer.ok === true || answer.released === true),
  }),
  blRegions107: () => [...regions],
  blNextRegion107: (tried?: unknown): string | null => regions.find((host) => !listOf(tried).includes(host)) ?? null,
  blVersionUrl107: (host?: string) => `https://${host || regions[0]}/json/version`,
  parseBlVersion107(answer: unknown): { browser: string; protocol: string; webSocketDebuggerUrl: string } | null {
    if (!isRecord(answer) || !(answer.Browser || answer.webSocketDebuggerUrl)) return null
    return {
      browser: textOf(answer.Browser),
      protocol: textOf(answer['Protocol-Version'] || answer.protocolVersion),
      webSocketDebuggerUrl: textOf(answer.webSocketDebuggerUrl),
    }
  },
}
