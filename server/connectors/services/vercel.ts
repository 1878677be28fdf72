/*
 * Offers domain prices and the management of projects and deployments over one API with one key.
 * Where a request takes both a team and a limit, inTeam prepares them. Deployments come back from
 * Vercel under differing field names, and shortDeployment brings them into one shape for listing,
 * reading, creating and cancelling alike. Lists are reduced to a few chosen fields.
 */
import type { vercel as prices, vercelProjects as projects } from '#connectors/operations/vercel'
import { asNumber, recordOf } from '#rules/record'
import { at, type Parameters, type Query, type Service } from '../service'
import { asFields, atMost, filled, rowsOf } from '../values'

/**
 * The operations are declared in two places; the intersection makes the compiler demand all of
 * both from this one object.
 */
type Leg = { auth: 'apikey'; ops: typeof prices.ops & typeof projects.ops }

export const vercel: Service<Leg> = {
  base: 'https://api.vercel.com',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  probe: (api) => api.get(at`/v2/user`),
  ops: {
    getDomainPrice: (api, { domain, years }) =>
      api.get(at`/v1/registrar/domains/${domain}/price`, { years: asNumber(years) }),
    async listTeams(api, { limit }) {
      const { teams } = recordOf(await api.get(at`/v2/teams`, { limit: atMost(limit) }))
      return { data: rowsOf(teams).map(({ id, name, slug }) => ({ name, summary: id, id, slug })) }
    },
    async listProjects(api, { query, ...parameters }) {
      const { projects } = recordOf(await api.get(at`/v10/projects`, { ...inTeam(parameters), search: query }))
      return { projects: rowsOf(projects).map(({ id, name, framework }) => filled({ name, id, framework })) }
    },
    async getProject(api, { projectId, ...parameters }) {
      const project = recordOf(await api.get(at`/v9/projects/${projectId}`, inTeam(parameters)))
      const { id, name, framework, nodeVersion, createdAt, updatedAt, link, latestDeployments } = project
      const latest = rowsOf(latestDeployments).map(shortDeployment)
      // Beside the repository stand addresses that deploy for anybody who has them.
      const { deployHooks: _, ...repository } = recordOf(link)
      const about = { name, id, framework, nodeVersion, createdAt, updatedAt }
      // Tests link itself, because repository is always an object: without a link it would be an
      // empty one, which filled keeps.
      return filled({ ...about, link: link && repository, latestDeployments: latest })
    },
    async listDeployments(api, { projectId, state, ...parameters }) {
      // States are sent in capitals, so "ready" becomes "READY"; a state that wasn't given stays
      // undefined instead of turning into the text "UNDEFINED".
      const query = { ...inTeam(parameters), projectId, state: state && String(state).toUpperCase() }
      const { deployments } = recordOf(await api.get(at`/v6/deployments`, query))
      return { deployments: rowsOf(deployments).map(shortDeployment) }
    },
    getDeployment: async (api, { deploymentId, ...parameters }) =>
      shortDeployment(recordOf(await api.get(at`/v13/deployments/${deploymentId}`, inTeam(parameters)))),
    async getBuildLog(api, { deploymentId, limit, teamId }) {
      // The end of it says why a build has failed.
      const query = { teamId, builds: 1, direction: 'backward', limit: atMost(limit) }
      // Read backward, the limit keeps the newest events, and reversing them restores the reading
      // order: of 500 events with a limit of 50, the last 50 come out oldest first. Without a
      // limit it is 10. The text stands either on the event or in its payload.
      const events = rowsOf(await api.get(at`/v3/deployments/${deploymentId}/events`, query))
      return { events: events.reverse().map((event) => ({ text: event.text ?? recordOf(event.payload).text })) }
    },
    async listDomains(api, parameters) {
      const { domains } = recordOf(await api.get(at`/v5/domains`, inTeam(parameters)))
      return { data: rowsOf(domains).map(({ name, expiresAt, verified }) => filled({ name, expiresAt, verified })) }
    },
    // A target may be a list, which String joins with commas: production and preview become
    // "production,preview".
    async listVariables(api, { projectId, teamId }) {
      const { envs } = recordOf(await api.get(at`/v10/projects/${projectId}/env`, { teamId }))
      // What they hold is nobody's business here.
      return { data: rowsOf(envs).map(({ id, key, target }) => ({ name: key, summary: String(target ?? ''), id })) }
    },
    async createDeployment(api, { projectName, deploymentId, gitSource, target, teamId }) {
      // Takes a record or its JSON; anything else is refused here, before a deployment is started.
      const source = gitSource ? { gitSource: asFields(gitSource, 'gitSource') } : {}
      const body = filled({ name: projectName, project: projectName, deploymentId, target, ...source })
      return shortDeployment(recordOf(await api.post(at`/v13/deployments`, body, { teamId })))
    },
    // The undefined holds the place of the body, so that teamId goes into the query.
    cancelDeployment: async (api, { deploymentId, teamId }) =>
      shortDeployment(recordOf(await api.patch(at`/v12/deployments/${deploymentId}/cancel`, undefined, { teamId }))),
  },
}

/**
 * Picks out just these two, so callers can hand over all their remaining parameters. A limit of
 * 500 becomes 100, while one left out stays undefined and doesn't turn into the usual 10 of
 * atMost.
 */
function inTeam({ teamId, limit }: Parameters): Query {
  return { teamId, limit: limit && atMost(limit) }
}

function shortDeployment(deployment: Record<string, unknown>): Record<string, unknown> {
  const { name, url, target, createdAt, created, errorMessage } = deployment
  const [id, state] = [deployment.uid ?? deployment.id, deployment.state ?? deployment.readyState]
  return filled({
    name,
    url: url && `https://${url}`,
    state,
    id,
    target,
    createdAt: createdAt ?? created,
    errorMessage,
  })
}
