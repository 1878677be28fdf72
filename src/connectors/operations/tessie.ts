import type { Leg } from './leg'

/** The user's car. */
export const tessie = {
  auth: 'apikey',
  keyHint: 'Your Tessie API key from your Tessie account. It reads your vehicles and runs the commands you choose.',
  destructive: ['cancelSoftwareUpdate'],
  ops: {
    listVehicles: ['r', 'View your vehicles'],
    getVehicleState: ['r', "View a vehicle's state", 'vin*'],
    commandVehicle: ['w', 'Honk, flash or boombox your Tesla', 'vin*', 'command*'],
    scheduleSoftwareUpdate: ['w', 'Schedule a software update', 'vin*', 'offsetSeconds'],
    cancelSoftwareUpdate: ['w', 'Cancel a software update', 'vin*'],
    rawGet: ['r', 'View any Tessie path', 'path*', 'query'],
    rawRequest: ['w', 'Send raw requests to Tessie', 'method*', 'path*', 'query', 'body'],
    verifyToken: ['r', 'View your Tessie connection'],
  },
} as const satisfies Leg
