import { addModule } from '#tools/modules'

addModule('r2', async () => {
  const [threads, results] = await Promise.all([
    import('#capability/agent-r2/threads'),
    import('#capability/agent-r2/results'),
  ])
  return { operations: { ...threads, ...results }, parameters }
})

const parameters = {
  approvalScopeMatchesR2: ['grant', 'request'],
  requireFailClosedApprovalR2: ['request', 'grants', 'decision'],
  validateStructuredOutputR2: ['value', 'schema'],
}
