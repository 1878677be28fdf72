import { explicitFilesOf96 } from '#builder/plan/files-in-plan'

/** A file of a plan, with the requirements that it serves. */
export interface PlannedFile {
  path: string
  desc: string
  req: string[]
}

export interface PlannedSpec {
  requirements: readonly { type: string; claim: string }[]
  specText: string
}

const wantsServer = /backend|server-side|database|node\.js server|express/i
const order = ['index.html', 'app.js', 'style.css']

/**
 * A weather page without a server is planned as one page, one script and one style, so that what the user approves is what
 * is built. Files that the user has named stay as they are.
 */
export function validateWeatherWebPlan35(
  plan: readonly PlannedFile[],
  { requirements, specText }: PlannedSpec,
): PlannedFile[] {
  const claims = requirements.map(({ claim }) => claim).join(' ')
  const isScript = ({ path }: PlannedFile) => /^[^/]+\.m?js$/i.test(path)
  const scripts = plan.filter(isScript)
  const isMeant = /weather/i.test(claims) && !wantsServer.test(claims) && explicitFilesOf96(specText).length === 0
  if (!isMeant || scripts.length === 0) return [...plan]
  const req = [...new Set(scripts.flatMap((file) => file.req))]
  const has = (ending: string) => plan.some(({ path }) => path.toLowerCase().endsWith(ending))
  const hasPage = plan.some(({ path }) => path.toLowerCase() === 'index.html')
  const files = [
    ...(hasPage ? [] : [{ path: 'index.html', desc: 'weather page', req }]),
    ...plan.filter((file) => !isScript(file)),
    { path: 'app.js', desc: 'weather app', req },
    ...(has('.css') ? [] : [{ path: 'style.css', desc: 'weather style', req }]),
  ]
  const rank = ({ path }: PlannedFile) => (order.includes(path.toLowerCase()) ? order.indexOf(path.toLowerCase()) : 9)
  return files.sort((one, other) => rank(one) - rank(other))
}
