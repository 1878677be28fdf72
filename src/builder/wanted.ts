import type { BuildJob } from '#builder/job-record'
import { jobGenBailed20 } from '#builder/shared'
import { listOf, recordOf } from '#rules/record'

/** Asked after each wait: a run that was stopped, or that another has taken over, writes nothing more. */
export function stillWanted(job: BuildJob, stop?: AbortSignal): () => boolean {
  const generation = job.gen20 ?? 0
  return () => !job.stop && !stop?.aborted && !jobGenBailed20(job, generation)
}

/** A large project is built in parts. Until the last one is there, its files may name some that are still to come. */
export function hasMoreParts({ nextPart75 }: BuildJob): boolean {
  return listOf(recordOf(nextPart75).remaining).length > 0
}

/** The files among which imports have to lead somewhere. */
export function resolvable(job: BuildJob): BuildJob['files'] {
  return hasMoreParts(job) ? undefined : job.files
}
