/*
 * Lists, adds and changes employees in Gusto and updates the compensations of a payroll. Where a
 * listing or a payroll comes without a company, the company is looked up from the token itself,
 * which costs one more request. Changing an employee also takes two requests, as the current
 * version has to be read first.
 */
import type { gusto as leg } from '#connectors/operations/gusto'
import { recordOf } from '#rules/record'
import { listed } from '../entries'
import { type Api, at, Refused, type Service } from '../service'
import { asMeant } from '../values'

export const gusto: Service<typeof leg> = {
  base: 'https://api.gusto.com',
  // Gusto shapes its answers by the version named here. With another date the field names used
  // below may no longer fit.
  headers: ({ key }) => ({ Authorization: `Bearer ${key}`, 'X-Gusto-API-Version': '2024-04-01' }),
  // This needs no company or other id, so the key alone is enough to try it.
  probe: (api) => api.get(at`/v1/token_info`),
  ops: {
    async listEmployees(api, { companyId }) {
      // The lookup runs only if no companyId was given.
      const people = await api.get(at`/v1/companies/${companyId || (await company(api))}/employees`)
      // Gusto keeps people who have left in the listing, so they are marked and not dropped.
      return listed(people, ({ first_name: first, last_name: last, email, terminated, uuid }) => ({
        name: `${first} ${last}`,
        subject: email,
        summary: terminated ? 'has left' : '',
        id: uuid,
      }))
    },
    // The date of birth is optional, and its key is left out altogether when there is none.
    createEmployee: (api, { companyId, firstName, lastName, email, dateOfBirth }) => {
      return api.post(at`/v1/companies/${companyId}/employees`, {
        first_name: firstName,
        last_name: lastName,
        email,
        ...(dateOfBirth ? { date_of_birth: dateOfBirth } : {}),
      })
    },
    async updateEmployee(api, { employeeId, firstName, lastName, email }) {
      // Gusto refuses a change of anything but the latest version.
      const { version } = recordOf(await api.get(at`/v1/employees/${employeeId}`))
      // If somebody else changes the employee between the read and this write, the version is
      // outdated and Gusto refuses, so their change isn't lost. Empty fields are left out, which
      // means that a name can't be cleared this way.
      return api.put(at`/v1/employees/${employeeId}`, {
        version,
        ...(firstName ? { first_name: firstName } : {}),
        ...(lastName ? { last_name: lastName } : {}),
        ...(email ? { email } : {}),
      })
    },
    async updatePayroll(api, { companyId, payrollId, employeeCompensations }) {
      // Which payroll is meant is never guessed.
      if (!payrollId) throw new Refused('invalid_request', { missing: 'payrollId' })
      return api.put(at`/v1/companies/${companyId || (await company(api))}/payrolls/${payrollId}`, {
        employee_compensations: asMeant(employeeCompensations),
      })
    },
    getTokenInfo: (api) => api.get(at`/v1/token_info`),
  },
}

/** One sign-in covers one company. */
async function company(api: Api): Promise<unknown> {
  // For a company's token the `resource` is that company, and its uuid is what the paths need.
  const { resource } = recordOf(await api.get(at`/v1/token_info`))
  return recordOf(resource).uuid
}
