import { fewerFeatures } from '../../server/live-view/features'

/**
 * For Chromium. Beside each page it starts a process for the next one, so that nobody waits for that. In tests most of them end
 * unused.
 */
export const fewerProcesses: string = `${fewerFeatures},SpareRendererForSitePerProcess`

/** All pages share it. One that stands still holds up all others. */
export const oneProcess = '--disable-site-isolation-trials --renderer-process-limit=1'
