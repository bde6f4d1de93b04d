import { admins, page } from '#app/pageInfo.ts';

export const load = page({ title: 'Models', mayOpen: admins });
