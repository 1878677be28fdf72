/*
 * Joins the three groups of R6 operations and a version into one object, also exported as
 * `operations`.
 */
import { proxy } from '#operations/mcp-r6/proxy'
import { registry } from '#operations/mcp-r6/registry'
import { packsAndTemplates } from '#operations/mcp-r6/role-packs'

export const McpCoreR6 = { version: '7.0.168-r6-draft', ...registry, ...proxy, ...packsAndTemplates }

export { McpCoreR6 as operations }

export const parameters = { parseSkillTemplateFrontmatterR6: ['source'] }
