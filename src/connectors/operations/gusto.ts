import type { Leg } from './leg'

/** Payroll of one company. */
export const gusto = {
  auth: 'oauth',
  keyHint:
    'Sign in with Gusto to connect. Gusto issues a refresh token, so it stays connected. One sign-in covers one company.',
  ops: {
    listEmployees: ['r', 'View company members', 'companyId'],
    createEmployee: ['w', 'Add company members', 'companyId*', 'firstName*', 'lastName*', 'email*', 'dateOfBirth'],
    updateEmployee: ['w', 'Update company members', 'employeeId*', 'firstName', 'lastName', 'email'],
    updatePayroll: ['w', 'Update payroll inputs', 'companyId', 'payrollId', 'employeeCompensations*'],
    getTokenInfo: ['r', 'View your Gusto company'],
  },
} as const satisfies Leg
