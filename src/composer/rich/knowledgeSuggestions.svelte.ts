import {
  type KnowledgeBase,
  type LibraryFile,
  searchLibraries,
  searchLibraryFiles,
} from '#api/knowledge.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { latest } from '#base/latest.ts';

/** Knowledge bases and their files about a word, as the service finds them. */
export class KnowledgeSuggestions {
  bases = $state.raw<KnowledgeBase[]>([]);
  files = $state.raw<LibraryFile[]>([]);
  /** What is shown still belongs to the word before. */
  searching = $state(true);

  #findBases = latest((query: string) => searchLibraries(readSessionToken(), query));
  #findFiles = latest((query: string) => searchLibraryFiles(readSessionToken(), query));

  /** A group whose search fails keeps its rows. */
  async find(query: string) {
    this.searching = true;
    const bases = this.#findBases(query).then((page) => {
      if (page) this.bases = page.items;
      return page;
    });
    const files = this.#findFiles(query).then((page) => {
      if (page) this.files = page.items;
      return page;
    });
    const answers = await Promise.allSettled([bases, files]);
    const isOvertaken = answers.some((answer) => answer.status === 'fulfilled' && !answer.value);
    if (!isOvertaken) this.searching = false;
  }
}
