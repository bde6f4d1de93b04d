import { page } from '#app/pageInfo.ts';

export const load = page({ mayOpen: (_user, config) => config?.capabilities?.wrongbook !== false });
