/** What the window's toolbar calls a page that doesn't name itself there. Keys of the catalogs. */
const ROUTE_TITLES = {
  '/wrongbook': 'Wrongbook',
  '/practice': 'Practice',
  '/classroom': 'AI Classroom',
  '/knowledge': 'Knowledge Base',
  '/quiz': 'Quiz Generator',
  '/homework': 'Homework Grading',
  '/exam': 'Intelligent Exam',
  '/learning-report': 'Learning Report',
  '/teaching': 'Teaching',
  '/family': 'Family view',
  '/edu': 'Education Console',
  '/projects': 'Projects',
  '/project/': 'Project',
  '/studio': 'Models',
  '/lab': 'Lab',
  '/community': 'Moments',
  '/settings': 'Settings',
};

/** The title of the longest beginning that the path has. */
export function routeTitleFor(path: string): string | null {
  const [match] = Object.entries(ROUTE_TITLES)
    .filter(([start]) => path.startsWith(start))
    .sort(([a], [b]) => b.length - a.length);
  return match?.[1] ?? null;
}
