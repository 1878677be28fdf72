import type { BuildJob } from '#builder/job/job-record'

export interface ServerEntry {
  entry: string
  files: string[]
  note: string
}

const note =
  'Server code runs on a fleet node, not in the Worker — the node function that runs it is a follow-on, and the hosted page says so until it lands.'

/** Notes which files of a build belong on a server, and with which one it begins. */
export function serverEntry116(job: BuildJob): ServerEntry | null {
  const files = Object.keys(job.files ?? {}).filter((path) =>
    /^(?:server|api|functions)\/|(?:^|\/)server\.js$|\.worker\.js$/i.test(path),
  )
  const entry = files.find((path) => /(?:^|\/)(?:server|index)\.js$/i.test(path)) ?? [...files].sort()[0]
  job.server116 = entry ? { entry, files, note } : null
  return job.server116
}
