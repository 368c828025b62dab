// Amounts are whole US cents.

/** For printed copies: "$24.95", "$2500.00". */
export function formatCents(cents: number): string {
  return `$${(cents / 100).toFixed(2)}`
}

/** For editing services: "$400", "$1,234.50". */
export function formatDollars(cents: number): string {
  const places = cents % 100 === 0 ? 0 : 2
  return `$${(cents / 100).toLocaleString('en-US', { minimumFractionDigits: places, maximumFractionDigits: places })}`
}
