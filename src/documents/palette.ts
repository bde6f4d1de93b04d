/** The colours of all documents, as Word reads them. Paper has no dark theme. */
export const PALETTE = {
  brand: '0F4C5C',
  brandSoft: 'ECFEFF',
  ink: '1E293B',
  muted: '64748B',
  faint: '94A3B8',
  border: 'CBD5E1',
  line: 'E2E8F0',
  surface: 'F8FAFC',
  white: 'FFFFFF',
  amber: '92400E',
  amberSoft: 'FFFBEB',
  green: '166534',
  greenSoft: 'F0FDF4',
  red: '991B1B',
  redSoft: 'FEF2F2',
  code: '334155',
  link: '0563C1',
} as const;

export type PaperColor = (typeof PALETTE)[keyof typeof PALETTE];
