/**
 * Each place by which something leaves though nobody has read it says so by this. `way` is its row in `goes-out-unread.md`, which tells why an attacker gains
 * nothing by it: a test holds that page against the code.
 */
export const leavesUnread = (_way: string, holds: boolean): boolean => holds
