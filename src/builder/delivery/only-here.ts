import { isPrivateHost } from '#rules/pages/addresses'

/** As long as the server has no public address, its pages open where it runs. */
export const isOnlyHere = (page: string): boolean => isPrivateHost(new URL(page, location.href).hostname)
