/*
 * Lists the types a project can have and answers which one a given project is. `typeOf` reads the
 * type from either of its two places, and `kindOf` and `isForHomework` build on it, so older and
 * newer projects are treated alike.
 */
import BadgeCheckIcon from '@lucide/svelte/icons/badge-check';
import BookOpenIcon from '@lucide/svelte/icons/book-open';
import FileTextIcon from '@lucide/svelte/icons/file-text';
import ListIcon from '@lucide/svelte/icons/list';
import type { Project } from '#api/portfolios.ts';
import { textKey } from '#base/textKey.ts';
import type { IconComponent } from '#components/common/iconComponent.ts';
import type { Tone } from '#components/common/tones.ts';

export interface ProjectType {
  id: string;
  label: string;
  description: string;
  tone: Tone;
  icon: IconComponent;
}

/**
 * An `id` is compared with the type stored in projects, and it also picks the prompt in
 * `buildProjectSystemPrompt`. Changing one here cuts existing projects off from their label and
 * icon.
 */
export const PROJECT_TYPES: ProjectType[] = [
  {
    id: 'wrongbook',
    label: textKey('Wrongbook'),
    description: textKey(
      'Photo questions, solution generation, and knowledge point classification',
    ),
    tone: 'berry',
    icon: BadgeCheckIcon,
  },
  {
    id: 'homework',
    label: textKey('Homework'),
    description: textKey('Local homework grading into the wrongbook'),
    tone: 'warm',
    icon: FileTextIcon,
  },
  {
    id: 'writing',
    label: textKey('Writing'),
    description: textKey('Outline generation, polishing, and proofreading'),
    tone: 'sky',
    icon: FileTextIcon,
  },
  {
    id: 'paper',
    label: textKey('Thesis'),
    description: textKey('Outline generation and reference formatting'),
    tone: 'violet',
    icon: BookOpenIcon,
  },
  {
    id: 'note',
    label: textKey('Note'),
    description: textKey('Structured notes and knowledge management'),
    tone: 'lime',
    icon: ListIcon,
  },
];

/**
 * The two fields that decide the type, so that a caller needs no whole project.
 */
type Typed = Pick<Project, 'type' | 'meta'>;

/** Older projects have their type in `meta`. */
export const typeOf = ({ type, meta }: Typed): string => type || meta?.category || '';

/** Types that nobody chooses any more have a name, too. */
const KINDS = new Map(PROJECT_TYPES.map((type) => [type.id, type]));
/**
 * Stands in for a type that `KINDS` doesn't hold, "quiz" for instance, and for none at all. The
 * empty `id` is how callers tell it from a listed type.
 */
const UNKNOWN = { id: '', label: textKey('Project'), tone: undefined };

/** How a project's type is shown. Without an `id` it is just a project. */
export const kindOf = (project: Typed): Pick<ProjectType, 'id' | 'label'> & { tone?: Tone } =>
  KINDS.get(typeOf(project)) ?? UNKNOWN;

/** Whether homework is graded and questions are made there. */
export const isForHomework = (project: Typed) => ['homework', 'quiz'].includes(typeOf(project));
