/** Addresses of parts of the app that did not come, while somebody still tries to get them. */
export const missingParts = new Set<string>()
