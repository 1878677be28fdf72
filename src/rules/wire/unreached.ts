/** As Chrome, Firefox, Safari and Node.js call it. "Upload failed" came from somebody who was there. */
const unreached = /failed to fetch|fetch failed|networkerror|(?<!\p{L}\s?)load failed|econnre(?:set|fused)|enotfound/iu

/** Whether a failure says that the request has reached nobody: the line is down, and not the service. */
export const isUnreached = (message: string): boolean => unreached.test(message)
