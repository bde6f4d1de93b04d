/*
 * Fetches the usage figures of models, users and chats, each with one GET request. The calls for a
 * period pass their start and end through `within` and add their own paging or granularity before
 * `withQuery` puts it all into the address. Most answers can be null, and their lists can be
 * missing, so callers need a fallback for both.
 */
import { JSON_BOTH_WAYS, path, tokenClient, withQuery } from '#api/request.ts';

const insights = tokenClient({ headers: JSON_BOTH_WAYS, alwaysAuthorize: true });

/** Unix seconds; null is no limit. */
type Moment = number | null;

export interface InsightsSummary {
  total_messages: number;
  total_chats: number;
  total_users: number;
}
export interface ModelUsageRow {
  model_id: string;
  /** Answers of the model. */
  count: number;
}
export interface UserUsageRow {
  user_id: string;
  name?: string;
  email?: string;
  count: number;
  total_tokens?: number;
}
/** What was answered in an hour, "2026-12-24T09:00", or on a day, "2026-12-24". */
export interface DailyUsagePoint {
  date: string;
  /** Answers by model. */
  models?: Record<string, number>;
}
export interface TokenUsage {
  input_tokens: number;
  output_tokens: number;
  total_tokens: number;
}
/**
 * The sums stand beside the rows, so they can be shown even when `models` is absent.
 */
export interface TokenUsageReport {
  models?: (TokenUsage & { model_id: string })[];
  total_input_tokens: number;
  total_output_tokens: number;
  total_tokens: number;
}
export interface ModelChatRow {
  chat_id: string;
  first_message?: string;
  /** Unix seconds. */
  updated_at: number;
  user_id?: string;
  user_name?: string;
}
export interface ModelOverview {
  tags?: { tag: string; count: number }[];
}

/**
 * Zero becomes null as well, so a start of 0 means no limit and not the beginning of 1970.
 */
const within = (start: Moment, end: Moment) => ({
  start_date: start || null,
  end_date: end || null,
});

export const getInsightsSummary = (token: string, start: Moment, end: Moment) =>
  insights.get<InsightsSummary | null>(
    token,
    withQuery(path`/insights/summary`, within(start, end)),
  );

export const getInsightsModels = (token: string, start: Moment, end: Moment) =>
  insights.get<{ models?: ModelUsageRow[] } | null>(
    token,
    withQuery(path`/insights/models`, within(start, end)),
  );

/**
 * A limit of 0 is turned into null and not sent as zero; leaving it out gives 50.
 */
export const getInsightsUsers = (token: string, start: Moment, end: Moment, limit = 50) =>
  insights.get<{ users?: UserUsageRow[] } | null>(
    token,
    withQuery(path`/insights/users`, { ...within(start, end), limit: limit || null }),
  );

/**
 * The granularity decides the form of `date` in the points: "hourly" gives "2026-12-24T09:00",
 * "daily" gives "2026-12-24".
 */
export const getInsightsDaily = (
  token: string,
  start: Moment,
  end: Moment,
  granularity: 'hourly' | 'daily' = 'daily',
) =>
  insights.get<{ data?: DailyUsagePoint[] } | null>(
    token,
    withQuery(path`/insights/daily`, { ...within(start, end), granularity }),
  );

export const getInsightsTokens = (token: string, start: Moment, end: Moment) =>
  insights.get<TokenUsageReport | null>(
    token,
    withQuery(path`/insights/tokens`, within(start, end)),
  );

/**
 * For the next page raise `skip` by `limit`: 0, 50, 100. The first page sends null for `skip`.
 */
export const getInsightsModelChats = (
  token: string,
  modelId: string,
  start: Moment,
  end: Moment,
  skip = 0,
  limit = 50,
) =>
  insights.get<{ chats?: ModelChatRow[] } | null>(
    token,
    withQuery(path`/insights/models/${modelId}/chats`, {
      ...within(start, end),
      skip: skip || null,
      limit: limit || null,
    }),
  );

/**
 * Takes a number of days instead of a start and an end, and sends it unchanged, 0 included.
 */
export const getInsightsModelOverview = (token: string, modelId: string, days = 30) =>
  insights.get<ModelOverview | null>(
    token,
    withQuery(path`/insights/models/${modelId}/overview`, { days }),
  );
