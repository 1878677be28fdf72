/*
 * Holds two separate tables for one Vercel token: one with the domain prices alone, the other with
 * teams, projects, deployments, domains and variables. Both spread in `shared`, so a change to the
 * sign-in or its hint reaches both.
 */
import type { Leg } from './leg'

/**
 * The `as const` is needed here too: without it `auth` would widen to `string`, and the `as const`
 * on the exports doesn't narrow a value that is spread in.
 */
const shared = {
  auth: 'apikey',
  keyHint: 'An access token from Vercel → Account Settings → Tokens.',
} as const

export const vercel = {
  ...shared,
  ops: {
    getDomainPrice: ['r', 'View domain prices', 'domain*', 'years'],
  },
} as const satisfies Leg

/** Everything but the prices. Without a team it is the account of the token. */
export const vercelProjects = {
  ...shared,
  ops: {
    listTeams: ['r', 'View your projects and deployments', 'limit'],
    listProjects: ['r', 'View your projects and deployments', 'query', 'limit', 'teamId'],
    getProject: ['r', 'View your projects and deployments', 'projectId*', 'teamId'],
    listDeployments: ['r', 'View your projects and deployments', 'projectId', 'state', 'limit', 'teamId'],
    getDeployment: ['r', 'View your projects and deployments', 'deploymentId*', 'teamId'],
    getBuildLog: ['r', 'View your projects and deployments', 'deploymentId*', 'limit', 'teamId'],
    listDomains: ['r', 'View your projects and deployments', 'limit', 'teamId'],
    listVariables: ['r', 'View the names of environment variables', 'projectId*', 'teamId'],
    createDeployment: ['w', 'Deploy your projects', 'projectName*', 'deploymentId', 'gitSource', 'target', 'teamId'],
    cancelDeployment: ['w', 'Deploy your projects', 'deploymentId*', 'teamId'],
  },
} as const satisfies Leg
