import type { BuildJob } from '#builder/job/job-record'
import { genChanged } from '#rules/builds/job-states'

/** Asked after each wait: a run that was stopped, or that another has taken over, writes nothing more. */
export function stillWanted(job: BuildJob, stop?: AbortSignal): () => boolean {
  const generation = job.gen20 ?? 0
  return () => !job.stop && !stop?.aborted && !genChanged(job, generation)
}
