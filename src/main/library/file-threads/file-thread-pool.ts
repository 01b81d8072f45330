import { Worker } from "node:worker_threads";
import { type Answer, type Task, workInThread } from "./thread-work.ts";

interface PendingTask {
  answers: Answer[];
  resolve(answers: Answer[]): void;
  reject(error: Error): void;
}

/** Reads and copies files, and leaves the process free for everything else. */
export class FileThreadPool {
  private threads: FileThread[] = [];

  constructor(private readonly threadCount: number) {}

  run(task: Task): Promise<Answer[]> {
    const [first] = this.threads.toSorted((a, b) => a.taskCount - b.taskCount);
    if (first && (first.taskCount === 0 || this.threads.length === this.threadCount)) {
      return first.run(task);
    }
    const thread = new FileThread(() => {
      this.threads = this.threads.filter((each) => each !== thread);
    });
    this.threads.push(thread);
    return thread.run(task);
  }
}

class FileThread {
  /** Answers come in the order of the tasks. */
  private readonly pending: PendingTask[] = [];
  /** They go together: a message costs more than many a task. */
  private unsentTasks: Task[] = [];
  private readonly worker = new Worker(`const __name = (value) => value; (${workInThread})()`, {
    eval: true,
    // What they read is soon done with: with more room it only lies there for longer.
    resourceLimits: { maxYoungGenerationSizeMb: 4 },
  });

  constructor(onEnd: () => void) {
    this.worker.on("message", (answers: Answer[]) => {
      for (const answer of answers) this.handleAnswer(answer);
    });
    // It can run out of memory. The next task gets another thread.
    this.worker.on("error", (error: Error) => {
      onEnd();
      for (const task of this.pending.splice(0)) task.reject(error);
    });
    this.worker.unref();
  }

  get taskCount(): number {
    return this.pending.length;
  }

  run(task: Task): Promise<Answer[]> {
    if (this.unsentTasks.length === 0) setImmediate(() => this.sendTasks());
    this.unsentTasks.push(task);
    return new Promise((resolve, reject) => this.pending.push({ answers: [], resolve, reject }));
  }

  private sendTasks(): void {
    this.worker.ref();
    this.worker.postMessage(this.unsentTasks);
    this.unsentTasks = [];
  }

  private handleAnswer(answer: Answer): void {
    const task = this.pending[0];
    task?.answers.push(answer);
    if ("files" in answer && !answer.isLastPart) return;
    this.pending.shift();
    if (this.pending.length === 0) this.worker.unref();
    if ("error" in answer) {
      task?.reject(Object.assign(new Error(answer.error.message), answer.error));
    } else {
      task?.resolve(task.answers);
    }
  }
}
