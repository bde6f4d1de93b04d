/*
 * Keeps five usage reports for one chosen period as reactive state. Choosing a period writes its
 * key to local storage and starts a load, which turns the key into start and end seconds and sends
 * all five requests side by side. Each outcome is judged by itself, so a report that fails leaves
 * the others usable and its name goes into the list of failures. Creating an instance only
 * restores the period; the figures keep their empty values until load is called.
 */
import {
  getInsightsDaily,
  getInsightsModels,
  getInsightsSummary,
  getInsightsTokens,
  getInsightsUsers,
  type DailyUsagePoint,
  type InsightsSummary,
  type ModelUsageRow,
  type TokenUsage,
  type UserUsageRow,
} from '#api/insights.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { localStore } from '#base/browserStorage.ts';
import { latest } from '#base/latest.ts';
import { textKey } from '#base/textKey.ts';

export type ChartPeriod = 'hour' | 'week' | 'month' | 'year' | 'all';

interface Period {
  label: string;
  /** How far it reaches back; without a number it has no bounds. */
  days?: number;
  chart: ChartPeriod;
}

export const PERIODS: Record<string, Period> = {
  '24h': { label: textKey('Last 24 hours'), days: 1, chart: 'hour' },
  '7d': { label: textKey('Last 7 days'), days: 7, chart: 'week' },
  '30d': { label: textKey('Last 30 days'), days: 30, chart: 'month' },
  '90d': { label: textKey('Last 90 days'), days: 90, chart: 'year' },
  all: { label: textKey('All time'), chart: 'all' },
};
const USUAL = '7d';

/** In Unix seconds. */
export function periodBounds(period: string, now = Math.floor(Date.now() / 1000)) {
  // A key that isn't in the table, perhaps from storage, counts like "all": it has no days and so
  // no bounds.
  const days = PERIODS[period]?.days;
  // With "7d" and now = 1,000,000 the start is 1,000,000 - 7 * 86,400 = 395,200.
  return days ? { start: now - days * 86_400, end: now } : { start: null, end: null };
}

/**
 * The order must be that of the requests in askFor, because load matches names to outcomes by
 * their place.
 */
const REQUESTS = ['summary', 'models', 'users', 'daily', 'tokens'] as const;
type Request = (typeof REQUESTS)[number];

/** All that the page shows, asked for at once. */
async function askFor(period: string) {
  const { start, end } = periodBounds(period);
  const token = readSessionToken();
  return Promise.allSettled([
    getInsightsSummary(token, start, end),
    getInsightsModels(token, start, end),
    getInsightsUsers(token, start, end),
    getInsightsDaily(token, start, end, period === '24h' ? 'hourly' : 'daily'),
    getInsightsTokens(token, start, end),
  ]);
}

/** How much Tarnis was used in a period. Only the period asked for last counts. */
export class UsageFigures {
  #period = $state('');
  loading = $state(true);
  failed = $state.raw<Request[]>([]);

  summary = $state.raw<InsightsSummary>({ total_messages: 0, total_chats: 0, total_users: 0 });
  models = $state.raw<ModelUsageRow[]>([]);
  users = $state.raw<UserUsageRow[]>([]);
  daily = $state.raw<DailyUsagePoint[]>([]);
  totalTokens = $state(0);
  tokensByModel = $state.raw(new Map<string, TokenUsage>());

  #ask = latest(askFor);

  constructor() {
    this.#choose(localStore.read(STORAGE_KEYS.analyticsPeriod) || USUAL);
  }

  get period() {
    return this.#period;
  }

  /** Another period takes the place of everything that is shown. */
  set period(period: string) {
    this.#choose(period);
    void this.load();
  }

  #choose(period: string) {
    this.#period = period;
    localStore.write(STORAGE_KEYS.analyticsPeriod, period);
  }

  load = async () => {
    this.loading = true;
    this.failed = [];
    const outcomes = await this.#ask(this.#period);
    // Loading stays on here: a call that ends without outcomes must not end the wait for the one
    // that replaced it.
    if (!outcomes) return;

    this.failed = REQUESTS.filter((_, place) => outcomes[place].status === 'rejected');
    const [summary, models, users, daily, tokens] = outcomes;
    // A rejected report keeps its former figures. An empty answer keeps the summary and the tokens
    // too, but clears the three lists.
    if (summary.status === 'fulfilled') this.summary = summary.value ?? this.summary;
    if (models.status === 'fulfilled') this.models = models.value?.models ?? [];
    if (users.status === 'fulfilled') this.users = users.value?.users ?? [];
    if (daily.status === 'fulfilled') this.daily = daily.value?.data ?? [];
    if (tokens.status === 'fulfilled' && tokens.value) {
      this.totalTokens = tokens.value.total_tokens;
      // Without a list of models the map is built from undefined, which makes it empty.
      this.tokensByModel = new Map(tokens.value.models?.map((row) => [row.model_id, row]));
    }
    this.loading = false;
  };
}
