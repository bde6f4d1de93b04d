/** When something was graded or made; empty without a time. `at` is in Unix seconds. */
export const formatMoment = (at: number | undefined, locale?: string): string =>
  at
    ? new Date(at * 1000).toLocaleString(locale, {
        month: '2-digit',
        day: '2-digit',
        hour: '2-digit',
        minute: '2-digit',
      })
    : '';
