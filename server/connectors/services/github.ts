import type { github as leg } from '#connectors/legs/github'
import { at, type Service } from '../service'

export const github: Service<typeof leg> = {
  base: 'https://api.github.com',
  headers: ({ key }) => ({
    Authorization: `Bearer ${key}`,
    Accept: 'application/vnd.github+json',
    'X-GitHub-Api-Version': '2022-11-28',
  }),
  probe: (api) => api.get(at`/user`),
  ops: {
    getIssue: (api, { owner, repo, number }) => api.get(at`/repos/${owner}/${repo}/issues/${number}`),
  },
}
