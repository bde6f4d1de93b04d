/*
 * Searches the model catalogue by text and filter and keeps track of the highlighted row. The text
 * goes through the fuzzy search first; hidden models and those outside the chosen filter are then
 * dropped from its matches. `highlight` is an index into `found`, so it has to be set anew when
 * the list changes.
 */
import type { CatalogModel } from '#api/assistants.ts';
import { FuzzySearch } from '#base/fuzzySearch.svelte.ts';
import { textKey } from '#base/textKey.ts';

interface ModelFilter {
  id: string;
  /** A text to translate, or a tag as somebody wrote it. */
  label: string;
  isTag?: boolean;
  keeps: (model: CatalogModel) => boolean;
}

const CONNECTIONS: ModelFilter[] = [
  { id: 'local', label: textKey('Local'), keeps: (model) => model.connection_type === 'local' },
  {
    id: 'external',
    label: textKey('External'),
    keeps: (model) => model.connection_type === 'external',
  },
  { id: 'direct', label: textKey('Direct'), keeps: (model) => model.direct === true },
];

const isListed = (model: CatalogModel) => !model.info?.meta?.hidden;
const tagsOf = (model: CatalogModel) => (model.tags ?? []).map(({ name }) => name.toLowerCase());

/**
 * The prefix keeps a tag called local apart from the connection filter with that id.
 */
const tagFilter = (tag: string): ModelFilter => ({
  id: `tag:${tag}`,
  label: tag,
  isTag: true,
  keeps: (model) => tagsOf(model).includes(tag),
});

/** What somebody looks for among the models, and the row that Enter would choose. */
export class ModelSearch {
  text = $state('');
  /** Empty: all models. */
  filterId = $state('');
  highlight = $state(0);

  #catalogue: () => CatalogModel[];
  /**
   * Fields are set up before the constructor's body runs, so the arrow looks up `#catalogue` only
   * when it is called.
   */
  #names = new FuzzySearch<CatalogModel>(() => this.#catalogue(), {
    threshold: 0.4,
    keys: [
      'id',
      'name',
      { name: 'tags', getFn: ({ tags = [] }) => tags.map(({ name }) => name).join(' ') },
    ],
  });

  constructor(catalogue: () => CatalogModel[]) {
    this.#catalogue = catalogue;
  }

  readonly #listed = $derived.by(() => this.#catalogue().filter(isListed));

  readonly filters: ModelFilter[] = $derived.by(() => {
    const tags = [...new Set(this.#listed.flatMap(tagsOf))];
    const connections = CONNECTIONS.filter(({ keeps }) => this.#catalogue().some(keeps));
    return [...connections, ...tags.toSorted((a, b) => a.localeCompare(b)).map(tagFilter)];
  });

  readonly found: CatalogModel[] = $derived.by(() => {
    // If the chosen filter's tag has left the catalogue, nothing matches here and the list is no
    // longer narrowed.
    const filter = this.filters.find(({ id }) => id === this.filterId);
    return this.#names
      .find(this.text)
      .filter((model) => isListed(model) && (!filter || filter.keeps(model)));
  });

  /** The row that Enter means. */
  async pick(): Promise<CatalogModel | undefined> {
    // Enter may come before the search is ready; `found` is read after the wait so that it
    // reflects the text.
    if (this.text) await this.#names.ready();
    return this.found[this.highlight];
  }

  filterBy(id: string, chosen: string) {
    this.filterId = id;
    this.highlightModel(chosen);
  }

  /** A new look at the list: no text, and the chosen model in view. */
  startAfresh(chosen: string) {
    this.text = '';
    this.highlightModel(chosen);
  }

  highlightModel(id: string) {
    this.highlight = Math.max(
      0,
      this.found.findIndex((model) => model.id === id),
    );
  }

  moveHighlight(step: number) {
    // With three rows, a step down from 2 gives 3 and is held at 2. An empty list gives -1, for
    // which `pick` returns undefined.
    this.highlight = Math.min(Math.max(0, this.highlight + step), this.found.length - 1);
  }
}
