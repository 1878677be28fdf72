/**
 * Marks each place in the code where a request may leave though no model has read it. `way` is its row in `goes-out-unread.md`, which tells why an attacker
 * gains nothing by it. A test fails where the rows and these marks differ.
 */
export const leavesUnread = (_way: string, holds: boolean): boolean => holds
